/*
 * Takes each piece from the contrast-enhanced image of its line, widens strokes that came out too
 * thin, and removes underlines before the line is built. CanUseExtendedContrast must have accepted
 * the pieces first, because CreatePieceLine dereferences the top-level image and its enhanced
 * image without a test.
 */
#include "Hypotheses/Kinds/ExtendedContrastHypothesis.h"

#include "Hypotheses/Kinds/RebinarizedPiece.h"
#include "Images/Scaling.h"
#include "Lines/Underlines/UnderlineRemover.h"

namespace Kestrel {

namespace {

// The image must have at least one run; CreatePieceLine rules out the others before it gets here.
int GetMeanRunLength(const CRLEImage& image)
{
    return image.GetTotalBlackPixelCount() / image.GetRunCount();
}

// The enhancement thins the strokes; where that shows, they get a pixel of the top-level image back.
CRLEImage RestoreStrokes(const CRebinarizedPiece& enhanced, const CFragmentImageInfo& piece)
{
    CRLEImage image = enhanced.Image();
    const int pixel = ScaleByShift(1, GetSourceScaleShift(*piece.line));
    // With a pixel of 4, a mean run shorter by up to 2 is left alone.
    if (GetMeanRunLength(piece.image) - GetMeanRunLength(image) <= pixel / 2)
        return image;
    // The image may grow only by the room on its right: with a pixel of 4 and room for 1, it
    // becomes 1 wider and the crop drops the rest.
    const int width = image.Width() + std::min(pixel, enhanced.RoomOnRight());
    image.DilateRight(pixel);
    return image.Crop({ 0, 0, width, image.Height() });
}

} // namespace

bool CanUseExtendedContrast(std::span<const CFragmentImageInfo> pieces)
{
    VSK_ASSERT(!pieces.empty());
    return std::ranges::all_of(pieces, [](const CFragmentImageInfo& piece) {
        const auto& source = piece.line->TopLevelImage();
        return piece.line->Params().strokeOffset == 0 && source && source->GetExtendedContrastImage();
    });
}

bool CExtendedContrastHypothesis::IsConvincing() const
{
    return Estimate().IsGood();
}

Vsk::CPtr<CLine> CExtendedContrastHypothesis::CreatePieceLine(const CFragmentImageInfo& piece)
{
    const CLine& source = *piece.line;
    const CRebinarizedPiece enhanced(piece, *source.TopLevelImage()->GetExtendedContrastImage(),
                                     source.Params().binarizationLevel);
    if (enhanced.Image().IsNull() || enhanced.Image().GetRunCount() == 0 || piece.image.GetRunCount() == 0)
        return nullptr;

    CLineParams params = enhanced.Params();
    CUnderlineRemover remover(RestoreStrokes(enhanced, piece), { params.baseLine, params.xHeight, params.scale });
    // The remover works only on text marked as underlined. If it returns false the marks are
    // cleared, so that the new line does not claim an underline.
    if (params.textType.HasAny(UnderlinedTextTypes) && !remover.RemoveFromWholeImage())
        params.textType.Clear(UnderlinedTextTypes);

    return CreateLineFor(piece, params, remover.Image());
}

} // namespace Kestrel
