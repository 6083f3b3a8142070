/*
 * Finds where a letter that begins at this cut may end when letters differ in width. Prepare must
 * run first, because it narrows the windows and sets gapLimit, which the gap and finder proposals
 * then obey. White gaps and candidates in ink go through ProposeCut, while the fallback arc skips
 * that filter and connects directly.
 */
#include "Lines/Splitters/ProportionalSplitter.h"

namespace Kestrel {

// The ordinal counts from 1 and passes over narrow gaps. With narrow, ordinary, narrow, ordinary
// after the cut, ordinal 2 gives the fourth gap. Empty when the piece has too few ordinary gaps.
std::optional<int> CProportionalSplitter::FindOrdinaryGap(int ordinal) const
{
    for (int index = Cut().GapIndex() + 1; index <= LastGap(); ++index)
        if (GapAt(index).kind != GapKind::Narrow && --ordinal == 0)
            return index;
    return {};
}

std::optional<int> CProportionalSplitter::FindLikelyGap() const
{
    const std::optional<int> index = FindOrdinaryGap(1);
    const bool isNear = index && index <= gapLimit && windows.AllowsCleanCut(GapAt(*index).start)
                        && GapAt(*index).start <= Cut().Right() + LikelyWidth();
    return isNear ? index : std::nullopt;
}

void CProportionalSplitter::Prepare()
{
    CRasterImageSplitter::Prepare();
    const int farthest = Cut().Right() + Reach();
    windows.LowerHardHigh(farthest);

    // No letter consists of more than three parts side by side.
    constexpr int MaxParts = 3;
    gapLimit = Cut().GapIndex();
    // Narrow gaps are passed without counting as parts, so the limit can lie more than three gaps
    // on: narrow, ordinary, narrow, ordinary, ordinary moves it by five.
    for (int parts = 0; parts < MaxParts && gapLimit < LastGap() && GapAt(gapLimit + 1).start <= farthest;)
        parts += GapAt(++gapLimit).kind != GapKind::Narrow;
}

void CProportionalSplitter::ProposeGapCuts()
{
    // Once the likeliest letter is read, the windows may rule out the others.
    const std::optional<int> likeliest = FindLikelyGap();
    if (likeliest)
        ProposeCut(CutAtGap(*likeliest));
    // The windows are read afresh in each round, since a proposal may have narrowed them. An empty
    // likeliest equals no index, so then no gap is skipped.
    for (int index = Cut().GapIndex() + 1; index <= gapLimit && GapAt(index).start <= windows.hardHigh; ++index)
        if (index != likeliest && GapAt(index).start >= windows.hardLow)
            ProposeCut(CutAtGap(index));
}

// Outwards from where a letter of the usual width would end, while the windows close in from both sides.
void CProportionalSplitter::ProposeFinderCuts()
{
    const CCutFinder& finder = Line().CutFinder();
    const std::vector<CCandidateCut>& candidates = finder.Cuts();
    const int count = static_cast<int>(candidates.size());
    // Tells whether the walk may go on to this side, not whether a cut was proposed: a candidate
    // that MayCutAt refuses still counts as a step.
    const auto consider = [&](int index) {
        if (index < 0 || index >= count || !windows.AllowsInkCut(candidates[index].x))
            return false;
        if (MayCutAt(candidates[index]))
            ProposeCut(CutAtColumn(candidates[index].x));
        return true;
    };
    if (count > 0 && windows.softLow <= windows.softHigh) {
        // The start is pulled into the soft window, first leftwards and then rightwards. With
        // candidates at 10, 20 and 30 and a window of 12 to 18, it goes from 20 to 10 and back to
        // 20.
        int right = finder.FindNearestCut(Cut().Right() + Fragment().TypicalLetterWidth());
        while (right > 0 && candidates[right].x > windows.softHigh)
            --right;
        while (right + 1 < count && candidates[right].x < windows.softLow)
            ++right;
        for (int left = right - 1;;) {
            const bool wentRight = consider(right);
            const bool wentLeft = consider(left);
            if (!wentRight && !wentLeft)
                break;
            right += wentRight;
            left -= wentLeft;
        }
    }
    ProposePieceEnd();
}

// A piece that runs into a leader or a forced break ends in ink, where neither a gap nor a candidate lies.
void CProportionalSplitter::ProposePieceEnd()
{
    const int end = Fragment().EndBound().Left();
    const auto endsThere = [end](const CImageRecognizer& cell) { return cell.EndCut().Cut().Left() == end; };
    if (GapAt(LastGap()).start < end && windows.AllowsInkCut(end) && Cells().Find(endsThere) == nullptr)
        ProposeCut(CutAtPieceEnd());
}

CGLDArc* CProportionalSplitter::CreateFallbackArc()
{
    if (Fragment().IsMemoryExhausted() && Fragment().IsFinished())
        return nullptr;
    const CGap* gap = NextGap();
    if (gap == nullptr)
        return &ArcToCut(CutAtPieceEnd());
    // A next gap beyond the reach means a blot, which is cut after one and a half x-heights,
    // rounded up: 32 columns for an x-height of 21.
    const int blotEnd = Cut().Right() + Vsk::CeilDivide(3 * XHeight(), 2);
    const bool isBlot = gap->start - Cut().Right() > Reach();
    const CLineBoundsIterator cut = CutAtColumn(std::max(isBlot ? blotEnd : gap->start, Cut().Left()));
    // ArcToCut needs a target after this cut, so a column that does not fall strictly between here
    // and the end of the piece gives way to that end.
    const bool isInside =
        Cut().Compare(cut) == BoundOrder::Before && cut.Bound().Compare(Fragment().EndBound()) == BoundOrder::Before;
    return &ArcToCut(isInside ? cut : CutAtPieceEnd());
}

} // namespace Kestrel
