// Reads the pieces after a morphological filter has closed, opened, thickened or thinned their strokes.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"
#include "Lines/Filter/MorphologicalFilter.h"

namespace Kestrel {

class CMorphoFilterHypothesis final : public CComplexHypothesis {
public:
    CMorphoFilterHypothesis(const CHypothesisInput& input, RecognizerFlags flags, const CMorphologicalFilter& filter);

    HypothesisKind Kind() const override { return HypothesisKind::MorphoFilter; }
    bool IsConvincing() const override;

private:
    const CMorphologicalFilter filter_;

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

} // namespace Kestrel
