// Reads the pieces of faint gray print from the binarization of its image with the contrast enhanced.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CExtendedContrastHypothesis final : public CComplexHypothesis {
public:
    CExtendedContrastHypothesis(const CHypothesisInput& input, RecognizerFlags flags) : CComplexHypothesis(input, flags)
    {
    }

    HypothesisKind Kind() const override { return HypothesisKind::ExtendedContrast; }
    bool IsConvincing() const override;

private:
    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

// Whether the line of every piece has such an image, and strokes that no hypothesis has changed.
bool CanUseExtendedContrast(std::span<const CFragmentImageInfo> pieces);

} // namespace Kestrel
