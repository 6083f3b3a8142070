/*
 * Cuts a piece of a line out of a binarization at another level, at the same scale as the line.
 * The constructor scales the level image, crops it at the place that GetPieceRectInSource() gives,
 * and leaves the image null if it returns early.
 */
#include "Hypotheses/Kinds/RebinarizedPiece.h"

#include "Images/Scaling.h"

namespace Kestrel {

int GetSourceScaleShift(const CLine& line)
{
    // The upscaling has already doubled the source: a line at shift 2 is then only one doubling
    // larger.
    return line.Params().scaleShift - (line.TopLevelImage()->IsUpscaled() ? 1 : 0);
}

CRect GetPieceRectInSource(const CFragmentImageInfo& piece)
{
    const CLineParams& params = piece.line->Params();
    const CLineImageInfo& source = piece.line->TopLevelImage()->LineInfo();
    const int shift = GetSourceScaleShift(*piece.line);
    return CRect(piece.Piece().left, 0, piece.Piece().right + params.strokeOffset, piece.line->Image().Height())
        .Shifted(params.left - ScaleByShift(source.origin.x, shift), params.top - ScaleByShift(source.origin.y, shift));
}

CRebinarizedPiece::CRebinarizedPiece(const CFragmentImageInfo& piece, CTopLevelLineImage& source, int level)
    : params_(piece.line->Params())
{
    params_.left += piece.Piece().left;
    params_.flags.Clear(LineFlag::WholeLine).Set(LineFlag::JoinsNext, piece.Piece().joinsNext);
    params_.binarizationLevel = level;

    const CRLEImage line = source.GetLevelImage(level).ScaleByPowerOfTwo(GetSourceScaleShift(*piece.line));
    const CRect place = GetPieceRectInSource(piece);
    if (line.IsNull() || place.top != 0)
        return;
    const CRect rect = CRect(place.left, 0, place.right, line.Height()) & line.Rect();
    if (rect.IsEmpty())
        return;
    const CRLEImage cut = line.Crop(rect);
    // At a height of 30, a cut with fewer than 60 black pixels is refused if the piece had more
    // than 150.
    if (cut.GetTotalBlackPixelCount() < 2 * rect.Height() && piece.image.GetTotalBlackPixelCount() > 5 * rect.Height())
        return;
    image_ = cut;
    roomOnRight_ = line.Width() - rect.right;
}

} // namespace Kestrel
