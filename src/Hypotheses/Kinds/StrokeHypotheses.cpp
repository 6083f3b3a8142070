/*
 * Changes the stroke weight of a piece before it is read, by eroding or dilating its image
 * downwards and to the right. Both hypotheses build their line through CreateChangedLine(), which
 * takes a positive amount for thickening and a negative one for thinning, and both forbid a
 * further stroke change through their flags.
 */
#include "Hypotheses/Kinds/StrokeHypotheses.h"

#include "Lines/Kinds/MultiFragmentLine.h"

namespace Kestrel {

namespace {

int GetStrokeChange(const CFragmentImageInfo& piece)
{
    // An x-height below 15 gives 0, and one of 40 gives 2.
    return piece.line->XHeight() / 15;
}

// Strokes grow and shrink at their right and lower edges, so the base line moves with them.
Vsk::CPtr<CLine> CreateChangedLine(const CFragmentImageInfo& piece, CLineParams params, CRLEImage image, int thickening)
{
    params.baseLine += thickening;
    params.strokeOffset -= thickening;
    params.flags.Set(LineFlag::Derived);
    params.textType.Clear(TextType::FixedPitch);
    return Vsk::MakeObject<CMultiFragmentLine>(std::move(image), params, piece);
}

} // namespace

CSuperBoldHypothesis::CSuperBoldHypothesis(const CHypothesisInput& input, RecognizerFlags flags)
    : CComplexHypothesis(input, flags | RecognizerFlag::NoStrokeChange)
{
}

Vsk::CPtr<CLine> CSuperBoldHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const int change = GetStrokeChange(piece);
    CLineParams params = GetPieceParams(piece);
    hasThinned_ |= change > 0;
    // Until some piece has been large enough to thin, the reading would be the same as without
    // this hypothesis. The second test keeps the base line below the top of the image when it
    // moves up.
    if (!hasThinned_ || params.baseLine <= change)
        return nullptr;
    int trimmed = 0;
    CRLEImage image = piece.image.ErodeVertically(change, &trimmed);
    if (image)
        trimmed += image.ErodeRight(change);
    if (!image || image.GetRunCount() == 0)
        return nullptr;
    // Erosion may cut empty columns off the left, and the line must start that much further right
    // to stay in place.
    params.left += trimmed;
    return Initialized(CreateChangedLine(piece, params, std::move(image), -change));
}

CSuperThinHypothesis::CSuperThinHypothesis(const CHypothesisInput& input, RecognizerFlags flags)
    : CComplexHypothesis(input, flags | RecognizerFlag::NoStrokeChange)
{
}

Vsk::CPtr<CLine> CSuperThinHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const int change = GetStrokeChange(piece);
    if (change == 0 || piece.image.Width() + change > MaxRLEImageSide)
        return nullptr;
    CRLEImage image = piece.image.DilateVertically(change);
    image.DilateRight(change);
    return Initialized(CreateChangedLine(piece, GetPieceParams(piece), std::move(image), change));
}

} // namespace Kestrel
