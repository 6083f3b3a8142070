// Reads small capitals, and capitals whose line was measured as if they were small letters, at a lower x-height.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CDiffHeightHypothesis final : public CComplexHypothesis {
public:
    CDiffHeightHypothesis(const CHypothesisInput& input, RecognizerFlags flags, int capitalHeight);

    HypothesisKind Kind() const override { return HypothesisKind::DiffHeight; }

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;

    int capitalHeight_;
};

// The mean height of the capitals, if some word consists mostly of capitals that are hardly taller than small letters.
std::optional<int> FindDifferentHeight(const CFragmentHypothesis& reading);

} // namespace Kestrel
