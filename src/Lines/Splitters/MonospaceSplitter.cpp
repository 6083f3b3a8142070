/*
 * Cuts a line of fixed pitch by testing places near the expected cell boundaries. Each cut works
 * out the boundaries on either side of it once, when it is built, and whether it is itself the
 * best cut for the earlier one. Gaps are proposed outwards from the next boundary, and columns in
 * ink are tried while no cell ends on the grid. Cells that end on the grid then narrow the
 * windows, softly when read alone and firmly when the following letter agrees.
 */
#include "Lines/Splitters/MonospaceSplitter.h"

#include "Graphemes/Results/CellQuality.h"
#include "Lines/Splitters/ShapeClasses.h"

namespace Kestrel {

namespace {

// How far a column lies outside a range; negative inside.
int DistanceOutside(int x, int left, int right)
{
    // For a range from 10 to 14, column 17 gives 3, column 10 gives 0 and column 12 gives -2.
    return std::max(left - x, x - right);
}

// The tail of such a letter may reach into the next cell.
bool HasTail(GridId grapheme)
{
    return DescenderTailGrids().Has(grapheme);
}

// Whether a cell that ends in ink may be this letter without its right edge.
bool MayLackRightEdge(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    return Shapes::ReadOpen().Has(top) && (!cell.HasReliableCacheVariant() || Shapes::CachedOpen().Has(top));
}

// The grapheme may just as well be the left part of another.
bool MayBeLeftPart(GridId grapheme, bool endsInInk)
{
    // Round small letters are doubted just when the cell ends in ink, as a stem may still follow
    // the bowl; narrow stems are doubted in either case.
    return NarrowStemGrids().Has(grapheme) || (endsInInk && RoundSmallGrids().Has(grapheme));
}

bool IsWholeLetter(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const bool endsInInk = cell.EndCut().CrossesInk();
    if (!cell.IsFirstVariantOrdinary() || cell.state.isReshaped || (endsInInk && HasTail(top)))
        return false;
    // Sure quality settles it. Otherwise the cache's grapheme or a Good top variant must not look
    // like the left part of another letter, and the top variant must not be a wide one either.
    return cell.TopQuality() >= CellQuality::Sure
           || (cell.HasReliableCacheVariant() && !MayBeLeftPart(cell.cacheVariant.grid, endsInInk))
           || (cell.TopQuality() >= CellQuality::Good && !MayBeLeftPart(top, endsInInk)
               && !Shapes::ReadWide().Has(top));
}

bool ConfirmsStart(const CImageRecognizer& cell)
{
    return (cell.TopQuality() >= CellQuality::Sure && !". , ; : ' ar_:"_grids.Has(cell.TopGrapheme()))
           || (cell.TopQuality() >= CellQuality::Good && MonospaceClassGrids().Has(cell.TopGrapheme()));
}

} // namespace

CMonospaceSplitter::CMonospaceSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment)
    : CRasterImageSplitter(std::move(cut), baseRow, fragment), line_(dynamic_cast<const CMonospaceLine&>(Line()))
{
    const std::vector<int>& boundaries = line_.Boundaries();
    // A boundary slightly to the right still belongs to this cut. With a tolerance of 3, a cut at
    // 100 and boundaries at 102 and 130, the previous one is 102 and the next 130.
    const auto next = std::ranges::upper_bound(boundaries, Cut().Right() + Tolerance());
    previousBoundary_ = next != boundaries.begin() ? next[-1] : previousBoundary_;
    nextBoundary_ = next != boundaries.end() ? *next : nextBoundary_;
    // Must come last, because it compares the cut with previousBoundary_.
    isOnGrid_ = IsBestCutForBoundary();
}

bool CMonospaceSplitter::IsBestCutForBoundary() const
{
    const int distance = DistanceOutside(previousBoundary_, Cut().Left(), Cut().Right());
    const CGap& gap = Line().Gaps()[Line().GapFinder().FindNearestGap(previousBoundary_)];
    // The cut loses its place on the grid if it is too far from the boundary, or if the nearest
    // gap is at least as close while the cut does not touch the boundary.
    if (distance > Tolerance() || (distance > 0 && DistanceOutside(previousBoundary_, gap.start, gap.end) <= distance))
        return false;
    const CCutFinder& finder = Line().CutFinder();
    return !CrossesInk() || finder.Cuts().empty()
           || std::abs(finder.Cuts()[finder.FindNearestCut(previousBoundary_)].x - Cut().Right()) < Tolerance() / 2;
}

std::unique_ptr<CRasterImageSplitter> CMonospaceSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CMonospaceSplitter>(std::move(cut), BaseLine().row, Fragment());
}

const CMonospaceSplitter& CMonospaceSplitter::EndOf(const CImageRecognizer& cell)
{
    // The cast holds as long as the cells of this splitter end at cuts of the same class, which is
    // what CreateSplitterOfSameKind makes.
    return static_cast<const CMonospaceSplitter&>(cell.EndCut());
}

void CMonospaceSplitter::Prepare()
{
    CRasterImageSplitter::Prepare();
    // With a pitch of 30 and a cut at 100, a boundary at 130 gives a limit of 145. If the boundary
    // is as near as 110, the 1.2 pitches from the cut decide, giving 136.
    windows.LowerHardHigh(std::max(nextBoundary_ + line_.Pitch() / 2, Cut().Right() + 6 * line_.Pitch() / 5));
    windows.RaiseSoftLow(std::min(Fragment().EndBound().Left(), nextBoundary_ - line_.CutMargin()));
    windows.LowerSoftHigh(nextBoundary_ + line_.CutMargin());
}

// From the gap nearest to the boundary outwards, on both sides in turn.
void CMonospaceSplitter::ProposeGapCuts()
{
    const auto distance = [&](int index) {
        return DistanceOutside(nextBoundary_, Line().Gaps()[index].start, Line().Gaps()[index].end);
    };
    int nearest = Cut().GapIndex() + 1;
    // Of two gaps equally far from the boundary, the right one is taken.
    while (nearest < Fragment().Piece().lastGap && distance(nearest + 1) <= distance(nearest))
        ++nearest;
    // Shared by the calls of TryGap. Once a white gap is found at the boundary, gaps elsewhere are
    // no longer proposed, except those right at the start of the cell.
    bool isBoundaryWhite = false;
    for (int step = 0;; ++step) {
        const bool hasRight = TryGap(nearest + step, isBoundaryWhite);
        if (!TryGap(nearest - 1 - step, isBoundaryWhite) && !hasRight)
            break;
    }
}

bool CMonospaceSplitter::TryGap(int index, bool& isBoundaryWhite)
{
    if (index <= Cut().GapIndex() || index > Fragment().Piece().lastGap
        || !windows.AllowsCleanCut(Line().Gaps()[index].start))
        return false;
    const CGap& gap = Line().Gaps()[index];
    const bool isAtBoundary = DistanceOutside(nextBoundary_, gap.start, gap.end) <= Tolerance();
    const bool isAtStart = gap.start - std::max(Cut().Right(), previousBoundary_) <= Tolerance();
    isBoundaryWhite |= isAtBoundary && gap.Width() > 0;
    if (isAtBoundary || isAtStart || (!isBoundaryWhite && gap.kind != GapKind::Narrow))
        ProposeCut(CutAtGap(index));
    // True means that the index was within reach, not that a cut was proposed; the caller goes on
    // outwards until both sides report false.
    return true;
}

void CMonospaceSplitter::ProposeFinderCuts()
{
    // A cell that already ends on the grid makes a cut through ink unnecessary.
    if (Cells().Find([](const CImageRecognizer& cell) { return EndOf(cell).isOnGrid_; }))
        return;
    const CCutFinder& finder = Line().CutFinder();
    if (!finder.Cuts().empty()) {
        const int thinPlace = finder.Cuts()[finder.FindNearestCut(nextBoundary_, true)].x;
        // With an x-height of 40, a thin place up to 6 columns from the boundary is tried ahead of
        // the boundary itself.
        if (std::abs(thinPlace - nextBoundary_) <= std::max(2, XHeight() * 15 / 100))
            TryColumn(thinPlace);
    }
    for (const int offset : { 0, -line_.CutMargin(), line_.CutMargin() })
        TryColumn(nextBoundary_ + offset);
    const CRLEBound& end = Fragment().EndBound();
    const auto reachesEnd = [&](const CImageRecognizer& cell) {
        const BoundOrder order = cell.EndCut().Cut().Bound().Compare(end);
        return order == BoundOrder::Same || order == BoundOrder::Crossing;
    };
    // The end of the piece is offered when it lies in the soft window and no cell reaches it yet.
    if (end.Left() <= windows.softHigh && !Cells().Find(reachesEnd))
        ProposeCut(CutAtPieceEnd());
}

void CMonospaceSplitter::TryColumn(int x)
{
    const auto endsThere = [&](const CImageRecognizer& cell) {
        // A cell that ends within one column of this place would be read again to no purpose.
        return DistanceOutside(x, cell.EndCut().Cut().Left(), cell.EndCut().Cut().Right()) <= 1;
    };
    if (windows.AllowsInkCut(x) && !Cells().Find(endsThere))
        ProposeCut(CutAtColumn(x));
}

bool CMonospaceSplitter::AcceptCell(CImageRecognizer& cell)
{
    // The base class judges first, but its verdict is not final: the window can overrule an
    // acceptance, and an end on the grid can overrule a refusal.
    const bool isAccepted = CRasterImageSplitter::AcceptCell(cell);
    const CMonospaceSplitter& end = EndOf(cell);
    if (!windows.AllowsCleanCut(end.Cut().Left()))
        return false;
    // Both cuts belong to the same boundary, and the cell covers at most a quarter of the pitch:
    // with a pitch of 32, up to 8 columns.
    if (end.previousBoundary_ == previousBoundary_
        && end.Cut().Left() - std::max(previousBoundary_, Cut().Right()) <= line_.Pitch() / 4) {
        cell.Reject();
        return false;
    }
    if (end.isOnGrid_)
        cell.Reopen();
    return end.isOnGrid_ || isAccepted;
}

void CMonospaceSplitter::OnArcAdded(CImageRecognizer& cell)
{
    const CMonospaceSplitter& end = EndOf(cell);
    // Cells that end off the grid skip the base class as well, so their readings do not move the
    // windows from here.
    if (!end.isOnGrid_)
        return;
    CRasterImageSplitter::OnArcAdded(cell);
    const bool isSure = cell.HasReliableCacheVariant() || cell.TopQuality() >= CellQuality::Sure;
    if (!isSure || HasTail(cell.TopGrapheme()) || (end.CrossesInk() && MayLackRightEdge(cell)))
        return;
    windows.LowerSoftHigh(end.Cut().Left());
    // A cell that may be two letters, or a bowl cut off in ink, still allows an earlier cut, so
    // just the upper limit is set.
    if (!cell.state.looksLikeTwo && !(end.CrossesInk() && BowlGrids().Has(cell.TopGrapheme())))
        windows.RaiseSoftLow(end.Cut().Left());
}

// Two good letters that meet on the grid settle the cut between them.
void CMonospaceSplitter::OnCellDeveloped(CImageRecognizer& cell)
{
    CRasterImageSplitter::OnCellDeveloped(cell);
    const CMonospaceSplitter& end = EndOf(cell);
    if (end.isOnGrid_ && end.BestArcQuality() >= CellQuality::Good && !end.HasAbsorbed() && IsWholeLetter(cell)
        && end.Cells().Find(ConfirmsStart)) {
        // Setting both limits to the same column leaves that single place for a cut. If the cell
        // looks like two letters, the lower limit stays open for a cut between them.
        if (!cell.state.looksLikeTwo)
            windows.RaiseHardLow(end.Cut().Left());
        windows.LowerHardHigh(end.Cut().Left());
    }
}

CGLDArc* CMonospaceSplitter::CreateFallbackArc()
{
    // Aims at the expected boundary, so the following cells stay in step with the grid even where
    // nothing could be read.
    return CreateFallbackArcTo(nextBoundary_);
}

} // namespace Kestrel
