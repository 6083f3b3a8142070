/*
 * Moves a cut rightwards by gap, column or bound, keeping the gap index in step with it.
 */
#include "Lines/Graph/LineBoundsIterator.h"

namespace Kestrel {

void CLineBoundsIterator::MoveTo(int gapIndex)
{
    VSK_ASSERT(gapIndex >= gapIndex_);
    // For the current gap the bound stays as it is, even if it has since moved past that gap.
    if (gapIndex != gapIndex_) {
        const CGap& gap = line_->Gaps().at(gapIndex);
        bound_.SetRange(gap.start, gap.end);
        gapIndex_ = gapIndex;
    }
}

void CLineBoundsIterator::SeekNext(int column)
{
    bound_.AdvanceTo(column);
    CatchUpWithGaps();
}

void CLineBoundsIterator::SeekTo(const CRLEBound& target)
{
    const BoundOrder order = bound_.Compare(target);
    if (order != BoundOrder::Same) {
        VSK_ASSERT(order == BoundOrder::Before);
        bound_ = target;
        CatchUpWithGaps();
    }
}

void CLineBoundsIterator::CatchUpWithGaps()
{
    const std::vector<CGap>& gaps = line_->Gaps();
    // Stops at the last gap that the bound is not before, so several gaps may be passed at once.
    while (gapIndex_ + 1 < std::ssize(gaps) && !bound_.IsBefore(gaps[gapIndex_ + 1].start, gaps[gapIndex_ + 1].end))
        ++gapIndex_;
}

} // namespace Kestrel
