/*
 * Holds the measurements that the kinds of line share and the default way to classify gaps. Gap
 * kinds come first, as the mean space width is computed from them; cuts near gaps are then dropped
 * by position alone. Subclasses override FindSpaces and reuse ClassifyGaps and GetNarrowGapLimit
 * with their own limits.
 */
#include "Lines/Line.h"

namespace Kestrel {

// Members are initialized in the order of their declaration: gapFinder_ must read `image` before
// it is moved into image_, and edgeBound_ needs image_ afterwards.
CLine::CLine(CRLEImage image, const CLineParams& params, Vsk::CPtr<CTopLevelLineImage> topLevelImage)
    : params_(params),
      gapFinder_(image, std::max(params.xHeight, 1), params.baseLine),
      baseLines_{ params.baseLine, params.baseLine },
      image_(std::move(image)),
      edgeBound_(image_),
      topLevelImage_(std::move(topLevelImage)),
      spaceThresholds_{ params.xHeight, params.xHeight }
{
    VSK_ASSERT(params.baseLine > 0 && params.xHeight > 0);
}

CPieceImage CLine::GetPieceImage(int index) const
{
    const CLinePiece& piece = pieces_.at(index);
    // A piece that spans all the ink gets the whole image, with no offset and no cutting.
    if (piece.left == Gaps().front().end && piece.right == Gaps().back().start)
        return { image_, {}, piece.endBound };
    CImageCutOut cutOut = piece.startBound.ExtractImageBetween(piece.endBound, false);
    return { std::move(cutOut.image), { cutOut.left, cutOut.top }, piece.endBound };
}

int CLine::GetWeightedRowSum(int top, std::span<const int> rowPixels, int baseLine) const
{
    // Shifts the row to the line's own base line: with 50 there and 53 at the object, row 20 is
    // weighed as row 17.
    return weights_.Weigh(params_.baseLine - baseLine + top, rowPixels);
}

bool CLine::IsSpeck(int top, std::span<const int> rowPixels, int baseLine) const
{
    return GetWeightedRowSum(top, rowPixels, baseLine) <= CWeightProfile::SpeckWeight;
}

bool CLine::FindSpaces()
{
    // These limits leave every inner gap a letter gap, so there is no mean space width either.
    ClassifyGaps(INT_MAX, INT_MIN);
    ComputeMeanSpaceWidth();
    return true;
}

void CLine::RemoveCutsNearGaps()
{
    // One sweep over both lists, which relies on cuts and gaps running from left to right. With a
    // margin of 4, a gap from 100 to 110 drops the cuts from 97 to 113.
    auto gap = Gaps().begin();
    std::vector<CCandidateCut> kept;
    for (const CCandidateCut& cut : cutFinder_->Cuts()) {
        while (gap != Gaps().end() && cut.x >= gap->end + GapMargin())
            ++gap;
        if (gap == Gaps().end() || cut.x <= gap->start - GapMargin())
            kept.push_back(cut);
    }
    cutFinder_->Cuts() = std::move(kept);
}

void CLine::SetSpaceThresholds(CSpaceThresholds thresholds, std::optional<int> meanSpaceWidth)
{
    VSK_ASSERT(thresholds.upper >= thresholds.lower);
    spaceThresholds_ = thresholds;
    meanSpaceWidth_ = meanSpaceWidth;
}

void CLine::ComputeMeanSpaceWidth()
{
    // The cap keeps one huge space from dominating: at an x-height of 20, spaces of 10 and 90
    // count as 10 and 36, giving 23.
    const int widestCounted = 18 * XHeight() / 10;
    int sum = 0;
    int count = 0;
    for (int index = 1; index < LastGap(); ++index) {
        if (Gaps()[index].kind == GapKind::Space) {
            sum += std::min(Gaps()[index].narrowestPassage, widestCounted);
            ++count;
        }
    }
    meanSpaceWidth_ = count > 0 ? std::optional(Vsk::RoundDivide(sum, count)) : std::nullopt;
}

int CLine::GetNarrowGapLimit(int spaceWidth) const
{
    int sum = 0;
    int count = 0;
    for (int index = 1; index < LastGap(); ++index) {
        if (const int width = gapFinder_.GetGapWidth(index); width >= 0 && width < spaceWidth) {
            sum += width;
            ++count;
        }
    }
    const int meanLetterGap = count > 0 ? Vsk::RoundDivide(sum, count) : 1;
    // At an x-height of 30 the limit stays between 2 and 5, so a mean of 8 yields 5.
    return std::max({ 2, XHeight() / 15, std::min(meanLetterGap, (XHeight() + 3) / 6) });
}

void CLine::ClassifyGaps(int spaceWidth, int narrowLimit)
{
    for (int index = 0; index <= LastGap(); ++index) {
        CGap& gap = gapFinder_.Gaps()[index];
        // The margins are spaces whatever their width.
        if (index == 0 || index == LastGap() || gapFinder_.GetGapWidth(index) > spaceWidth)
            gap.SetKind(GapKind::Space);
        else
            gap.SetKind(gap.Width() >= narrowLimit ? GapKind::Letter : GapKind::Narrow);
    }
}

} // namespace Kestrel
