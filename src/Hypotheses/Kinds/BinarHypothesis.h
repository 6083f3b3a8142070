// Reads the pieces of a gray line from a lighter or a darker binarization of it.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"

namespace Kestrel {

class CBinarHypothesis : public CComplexHypothesis {
public:
    CBinarHypothesis(const CHypothesisInput& input, RecognizerFlags flags, BinarizationLevel level);

    HypothesisKind Kind() const override;
    BinarizationLevel Level() const { return level_; }

protected:
    // The line, not yet initialized, of the piece's new image.
    virtual Vsk::CPtr<CLine> ConstructLine(const CRLEImage& image, const CLineParams& params,
                                           const CFragmentImageInfo& piece) const;

private:
    const BinarizationLevel level_;

    Vsk::CPtr<CLine> CreatePieceLine(const CFragmentImageInfo& piece) override;
};

// For the thin and the bold level: whether it gives another image, and one that the piece's ink seems to call for.
bool ShouldTryBinarization(const CFragmentImageInfo& piece, BinarizationLevel level);
// For the second-pass level: whether the piece is faint, or its reading so far is mostly sticks and scraps.
bool ShouldTrySecondPassLevel(const CFragmentImageInfo& piece, const CFragmentHypothesis& reading);
// Whether the thin and the bold threshold lie so far apart over the piece that the bold level is worth a try anyway.
bool HasGrayContrast(const CFragmentImageInfo& piece);

// Whether the image has little ink, or strokes that break off often.
bool LooksFaint(const CRLEImage& image, int xHeight);
// From the best graphemes of consecutive cells.
bool LooksBroken(std::span<const GridId> cells);

} // namespace Kestrel
