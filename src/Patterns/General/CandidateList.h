// The few patterns that lie nearest to a cell, one for each grapheme, as a search collects them.
#pragma once

#include "Graphemes/Results/PatId.h"

#include <span>
#include <vector>

namespace Kestrel {

struct CCandidate {
    int distance = 0;
    CPatId pattern;

    bool operator==(const CCandidate&) const = default;
};

// What one stage of a search did, and how the list stood after it.
struct CStageSummary {
    int compared = 0;
    int accepted = 0;
    int best = 0;
    // Of the four best distances.
    int mean = 0;
};

class CCandidateList {
public:
    // No candidate at the limit or beyond gets in.
    CCandidateList(int capacity, int limit);

    // Nearest first; of equally near ones, the earlier offer.
    std::span<const CCandidate> Candidates() const { return candidates_; }
    bool IsEmpty() const { return candidates_.empty(); }
    const CCandidate& Best() const { return candidates_.front(); }
    // The limit, for an empty list.
    int GetBestDistance() const { return IsEmpty() ? limit_ : Best().distance; }
    bool HasGrapheme(GridId grid) const;

    // Only an offer that is nearer than this gets in.
    int GetBound() const { return std::ssize(candidates_) < capacity_ ? limit_ : candidates_.back().distance; }
    // Of two offers of one grapheme the nearer stays. Returns whether the list changed.
    bool Offer(const CCandidate& candidate);

    CStageSummary Summarize(int compared, int accepted) const;

private:
    std::vector<CCandidate> candidates_;
    int capacity_;
    int limit_;
};

// Comparisons over all the stages of a search.
struct CSearchTotals {
    int compared = 0;
    int accepted = 0;
    // Those made once the best distance, or the mean, had its final value.
    int afterBest = 0;
    int afterMean = 0;
    // Those made before the best distance first fell; 0 if it never did.
    int beforeProgress = 0;
};

CSearchTotals Summarize(std::span<const CStageSummary> stages);

} // namespace Kestrel
