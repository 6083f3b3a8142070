// Makes one result from the candidate lists of several general pattern stores and the variants that a cell already has.
// The stores vote for graphemes; those with the most and best votes are kept and then rated by every store.
#pragma once

#include "Graphemes/Results/ClassifierPlacement.h"
#include "Graphemes/Results/RecResult.h"
#include "Patterns/General/CandidateList.h"

#include <span>

namespace Kestrel {

// One store's view of the cell.
class IMixerSource {
public:
    // Universal features count twice as much as rasters.
    virtual bool IsRaster() const = 0;
    virtual CClassifierPlacement GetPlacement() const = 0;
    // Best first.
    virtual std::span<const CCandidate> GetCandidates() const = 0;
    virtual CPercentPair GetVoteValue(const CCandidate& candidate) const = 0;
    // Nothing when the store has no pattern of the grapheme.
    virtual std::optional<CCandidate> FindBestPattern(GridId grid) const = 0;

protected:
    ~IMixerSource() = default;
};

// Leaves about `targetCount` variants, which is at least 4, sorted. Shifted and rotated variants take no part.
void MixVariants(CRecResult& result, std::span<const IMixerSource* const> sources, int targetCount);

} // namespace Kestrel
