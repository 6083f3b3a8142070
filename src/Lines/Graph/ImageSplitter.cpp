/*
 * Grows the graph of possible cells rightwards from one cut. Windows say where the next cut may
 * lie; cells are made to the cuts proposed there, and each telling reading narrows the windows for
 * further proposals. Qualities travel both ways: a cell reports to the cut it ends in, which
 * tracks the base line, and a developed cell reports back to the cut it starts from. Where only
 * noise or a small piece separates two cuts, one takes over the cells of the other.
 */
#include "Lines/Graph/ImageSplitter.h"

#include "Graphemes/Results/CellQuality.h"
#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

namespace {

// The widest cell worth reading, as a multiple of its height.
constexpr Vsk::rational MaxCellAspect(23, 10);
constexpr Vsk::rational MaxLayerCellAspect(5, 2);
// How far a cell that ends in ink may stay behind the best way on from its start.
constexpr int InkCutLag = 15;
constexpr int StrictInkCutLag = 10;

// Whether the cell is a plain letter, read well enough to say where the next cut may lie.
bool IsTelling(const CImageRecognizer& cell, int minQuality)
{
    return cell.IsOpen() && cell.TopQuality() >= minQuality && cell.IsFirstVariantOrdinary() && !cell.state.isReshaped;
}

} // namespace

CImageSplitter::CImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment)
    : cut_(std::move(cut)), fragment_(fragment), baseLine_{ baseRow, fragment.Position().baseX }
{
    const CLineParams& line = Line().Params();
    // A negative x means that no letter has confirmed the base line yet. Otherwise it stays fresh
    // for five x-heights, 100 columns at an x-height of 20.
    baseLine_.isFresh = baseLine_.x >= 0 && line.left + cut_.Right() - baseLine_.x <= 5 * line.xHeight;
    space.isHeld = line.flags.Has(LineFlag::SinglePiece);
    fragment.ChargeCut();
}

int CImageSplitter::GetGapWidth() const
{
    // The extra gap is white that was gained by merging with later cuts.
    return extraGap_
           + (GetCutKind() == CutKind::Clean ? Line().GapFinder().GetGapWidth(cut_.GapIndex()) : cut_.Width());
}

bool CImageSplitter::IsLayerCut() const
{
    if (!CrossesInk())
        return Gap().layer.isInCutZone;
    // A cut through ink counts only if the finder has one at exactly this column; the nearest one
    // may lie elsewhere, or there may be none.
    const CCutFinder& finder = Line().CutFinder();
    const int index = finder.FindNearestCut(cut_.Left());
    return index >= 0 && finder.Cuts()[index].x == cut_.Left() && finder.Cuts()[index].isInTextGap;
}

bool CImageSplitter::IsInsideLayerWord() const
{
    const CGapLayerMarks& marks = Gap().layer;
    return !CrossesInk() && marks.isInCutZone && !marks.isCertainSpace && (marks.isInsideRun || marks.joinsGlyphs);
}

void CImageSplitter::BuildArcs()
{
    if (IsFinal())
        return;
    const BoundOrder order = cut_.Bound().Compare(fragment_.EndBound());
    // Having reached the end of the fragment, the cut becomes final and proposes nothing. A cut
    // beyond the end would be an error of the caller.
    if (order == BoundOrder::Same) {
        SetFinal();
        return;
    }
    VSK_ASSERT(order == BoundOrder::Before);
    Prepare();
    ProposeCuts();
    // Asked before the remaining proposals, since a graph without memory left is closed instead of
    // grown.
    if (fragment_.IsMemoryExhausted()) {
        fragment_.CloseExhaustedGraph();
        return;
    }
    ProposeGapCuts();
    ProposeFinderCuts();
}

void CImageSplitter::Prepare()
{
    const CRLEBound& end = fragment_.EndBound();
    preparedGapWidth_ = GetGapWidth();
    windows.RaiseHardLow(cut_.Right());
    windows.LowerHardHigh(end.Left());
    // The margin must not push the soft limit past the end: with the cut's right edge at 100, a
    // margin of 4 and the end at 102, it becomes 102.
    windows.RaiseSoftLow(std::min(cut_.Right() + Line().GapMargin(), end.Left()));
    windows.RaiseSoftLow(cut_.Left());
    windows.LowerSoftHigh(end.Right());
}

void CImageSplitter::Connect(CImageSplitter& target)
{
    if (IsFinal() || fragment_.IsMemoryExhausted())
        return;
    std::unique_ptr<CImageRecognizer> cell = CreateArc(target, CellCheck::DropNoise);
    // No cell means that there is nothing but noise up to the target, so the two cuts become one.
    if (cell == nullptr) {
        Absorb(target, AbsorbMode::Merge);
        return;
    }
    // The cells of the target are copied so that a path can skip the small piece, while the cell
    // made of the piece itself is still attached below.
    if (cell->Image().isSmallPiece)
        Absorb(target, AbsorbMode::CopyArcs);
    AttachArc(std::move(cell), target);
}

void CImageSplitter::AttachArc(std::unique_ptr<CImageRecognizer> cell, CImageSplitter& target)
{
    const CMetricImage& image = cell->Image();
    // Measuring against at least the x-height spares flat shapes such as dashes. At an x-height of
    // 20, a stroke 40 wide and 4 high has aspect 2 and stays; at 50 wide it has 2.5 and stays only
    // in a line with a text layer.
    if (Vsk::rational(image.Width(), std::max(image.Height(), image.xHeight))
        > (Line().Layer() ? MaxLayerCellAspect : MaxCellAspect))
        return;
    cell->state.isAttached = true;
    CImageRecognizer& added = AddArc(std::move(cell), target);
    added.CompleteResult();
    OnArcAdded(added);
}

void CImageSplitter::OnArcAdded(CImageRecognizer& cell)
{
    // Counts even if the cell is rejected just below.
    bestArcQuality_ = std::max(bestArcQuality_, cell.TopQuality());
    if (!cell.IsOpen() || cell.state.isTransferred)
        return;
    if (cell.IsFirstVariantOrdinary() && !cell.EndCut().IsLayerCut() && IsImplausibleArc(cell)) {
        cell.Reject();
    } else if (IsTelling(cell, CellQuality::Fair)) {
        // The confirmed reading narrows first and may close the windows, hence the second
        // question.
        if (windows.IsOpen() && cell.HasReliableCacheVariant())
            NarrowByConfirmedArc(cell);
        if (windows.IsOpen())
            NarrowByArc(cell);
    }
}

bool CImageSplitter::AcceptCell(CImageRecognizer& cell)
{
    cell.Recognize();
    // The thorough reading may have changed the variants, so the cell is judged again and can
    // still be rejected, in which case the quality test fails it.
    OnArcAdded(cell);
    if (!PassesQualityTest(cell))
        return false;
    cell.EndCut().OnIncomingArc(cell);
    return true;
}

bool CImageSplitter::PassesQualityTest(const CImageRecognizer& cell) const
{
    if (!cell.IsOpen())
        return false;
    const CutKind kind = cell.EndCut().GetCutKind();
    const FragmentFlags flags = fragment_.Flags();
    const bool isStrict = flags.Has(FragmentFlag::StrictCuts) && !flags.Has(FragmentFlag::Teaching);
    // Under strict cuts, except while teaching, a poor cell passes only if it ends in a sure cut.
    if (isStrict && kind != CutKind::Sure && cell.TopQuality() < CellQuality::Poor)
        return false;
    // With a best path of 80, a cell ending in ink needs 65, or 70 under strict cuts.
    return kind != CutKind::ThroughInk
           || cell.TopQuality() >= bestPathQuality_ - (isStrict ? StrictInkCutLag : InkCutLag);
}

void CImageSplitter::OnIncomingArc(CImageRecognizer& cell)
{
    // Only a cell better than all earlier arrivals may move the base line.
    if (cell.TopQuality() <= bestIncomingQuality_)
        return;
    bestIncomingQuality_ = cell.TopQuality();

    const CLineParams& line = Line().Params();
    const CBaseLineTrack& before = cell.StartCut().baseLine_;
    const int x = line.left + cut_.Left();
    if (!cell.IsReliableLetter()) {
        // The row is handed on from the start cut unchanged; a sure reading merely renews the
        // position from which the next drift is measured.
        baseLine_ = { before.row, cell.TopQuality() >= CellQuality::Sure ? x : before.x, before.isFresh };
        return;
    }
    // The base line follows the letter, by at most one row in six columns.
    const int lastX = before.x >= 0 ? before.x : line.left + Line().Gaps().front().end;
    // A letter 60 columns on may move the row by 10, but at an x-height of 16 by no more than 8.
    const int limit = std::min(std::abs(x - lastX) / 6, line.xHeight / 2);
    const int descent = cell.Image().Height() - cell.Image().baseLineOffset;
    baseLine_ = { before.row + std::clamp(descent, -limit, limit), x, true };
}

void CImageSplitter::OnCellDeveloped(CImageRecognizer& cell)
{
    const CImageSplitter& target = cell.EndCut();
    // A path is as good as its weaker part, here the cell or the best way on from its end.
    const int quality = target.IsFinal() ? cell.TopQuality() : std::min(cell.TopQuality(), target.bestArcQuality_);
    bestPathQuality_ = std::max(bestPathQuality_, quality);

    // If the end cut has absorbed another, or the cell was copied from one, its extent no longer
    // tells where the next cut belongs.
    if (!IsTelling(cell, CellQuality::Good) || cell.state.isTransferred || target.HasAbsorbed() || !windows.IsOpen())
        return;
    if (target.IsFinal()) {
        NarrowByFinalArc(cell);
        return;
    }
    if (target.bestArcQuality_ >= CellQuality::Good)
        NarrowByDevelopedArc(cell);
    // Each pair may close the windows, so they are asked about before every step.
    for (const CImageRecognizer& next : target.Cells())
        if (windows.IsOpen() && IsTelling(next, CellQuality::Good))
            NarrowByArcPair(cell, next);
}

void CImageSplitter::Absorb(CImageSplitter& other, AbsorbMode mode)
{
    const bool isMerge = mode != AbsorbMode::CopyArcs;
    // The other cut needs its own cells before they can be taken over.
    other.Develop(DevelopmentState::ArcsBuilt);
    if (fragment_.IsMemoryExhausted() || (!isMerge && other.IsFinal()))
        return;
    // Marks where the newcomers begin, so that the cut's own cells are not flagged as transferred.
    const int ownArcs = ArcCount();
    MergeFrom(other);
    // One small piece may be skipped, but not two in a row.
    for (int i = ownArcs; !isMerge && i < ArcCount(); ++i)
        if (std::exchange(Cells()[i].state.isTransferred, true))
            Cells()[i].Reject();
    if (LastBound().Compare(other.LastBound()) == BoundOrder::Before)
        absorbedBound_ = other.LastBound();
    bestArcQuality_ = std::max(bestArcQuality_, other.bestArcQuality_);
    bestPathQuality_ = std::max(bestPathQuality_, other.bestPathQuality_);
    bestIncomingQuality_ = std::max(bestIncomingQuality_, other.bestIncomingQuality_);
    if (isMerge) {
        // If the other cut ends at column 104 and this one at 100, the merged gap grows by 4 plus
        // whatever the other had gathered.
        extraGap_ = std::max(extraGap_, other.extraGap_ + other.cut_.Right() - cut_.Right());
        preparedGapWidth_ = std::max(preparedGapWidth_, other.preparedGapWidth_);
    }
    AbsorbWindows(other.windows, isMerge);
}

void CImageSplitter::AbsorbWindows(const CCutWindows& other, bool isMerge)
{
    if (IsFinal()) {
        // Both hard limits meet at the cut, which leaves no room for further proposals.
        windows.RaiseHardLow(cut_.Right());
        windows.LowerHardHigh(cut_.Right());
        return;
    }
    // After a mere copy, this cut may still propose cuts before the other's limit.
    if (isMerge)
        windows.RaiseHardLow(other.hardLow);
    windows.RaiseSoftLow(other.softLow);
    // The cells that were taken over reach further than this cut's own.
    windows.hardHigh = std::max(windows.hardHigh, other.hardHigh);
    // The soft limit is only ever widened here, and within the hard one, which therefore has to be
    // updated first.
    if (other.softHigh > windows.softHigh)
        windows.softHigh = std::min(other.softHigh, windows.hardHigh);
}

} // namespace Kestrel
