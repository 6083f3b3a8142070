/*
 * Chooses where a letter that starts at this cut may end, by keeping a window of columns and
 * closing it as cells are read. Prepare sets the first limits; the Narrow methods then raise the
 * low side or lower the high side according to the shape of a cell, its cached answer and the cell
 * that follows it. Hard limits bound the search for gaps, while soft ones express weaker evidence.
 * A letter whose tail runs under its neighbour is handled apart, by merging this cut with the one
 * where the tail ends. The base class methods run first where they are extended, since later steps
 * build on their windows.
 */
#include "Lines/Splitters/SecondPassSplitter.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Graph/CellQuality.h"
#include "Lines/Splitters/MergedLetterTests.h"
#include "Lines/Splitters/ShapeClasses.h"

namespace Kestrel {

namespace {

// In x-heights.
constexpr Vsk::rational WidestLetter(11, 4);
constexpr Vsk::rational WidestArabicLetter(18, 5);

bool IsCachedWhole(const CImageRecognizer& cell)
{
    // A cut through ink whose right side lies left of its left side is slanted or overhanging, so
    // even a whole letter from the cache does not fix its end.
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    return cell.HasReliableCacheVariant() && Shapes::CachedWhole().Has(cell.cacheVariant.grid)
           && !(end.CrossesInk() && end.Width() < 0);
}

bool MayHoldTwoLetters(GridId grapheme)
{
    return Shapes::ReadWide().Has(grapheme) || StemPairGrids().Has(grapheme);
}

} // namespace

CSecondPassSplitter::CCellEnd::CCellEnd(const CImageRecognizer& cell)
{
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    x = end.Left();
    leftmostX = std::min(x, end.Right());
    isInk = end.CrossesInk();
    // For a white gap with overhanging sides the slack is a fifth of the x-height, rounded to
    // nearest: 4 columns for an x-height of 20, 5 for 23. A gap with a width of zero or more needs
    // none.
    if (isInk)
        slack = 2 * end.Line().CutFinder().NearDistance();
    else
        slack = end.Width() < 0 ? (end.Line().XHeight() + 2) / 5 : 0;
}

CSecondPassSplitter::CSecondPassSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment)
    : CProportionalSplitter(std::move(cut), baseRow, fragment)
{
}

std::unique_ptr<CRasterImageSplitter> CSecondPassSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CSecondPassSplitter>(std::move(cut), BaseLine().row, Fragment());
}

int CSecondPassSplitter::Reach() const
{
    // With an x-height of 20 this gives 55 columns, or 72 when Arabic is among the languages.
    return ((CurrentParams().languages.arabic ? WidestArabicLetter : WidestLetter) * XHeight()).Round();
}

// The first gap within the windows at which a glyph of the text layer ends.
std::optional<int> CSecondPassSplitter::FindLikelyGap() const
{
    // Without a text layer, or when no glyph end falls inside the hard window, the base class
    // decides by distance.
    if (Line().Layer())
        for (int index = Cut().GapIndex() + 1; index <= LastGap() && GapAt(index).start <= windows.hardHigh; ++index)
            if (GapAt(index).layer.isInCutZone && GapAt(index).start >= windows.hardLow)
                return index;
    return CProportionalSplitter::FindLikelyGap();
}

void CSecondPassSplitter::Prepare()
{
    CProportionalSplitter::Prepare();
    // A letter that both spans a white gap and touches its neighbour is too unlikely, except for Korean syllables.
    const std::optional<int> gap = FindOrdinaryGap(1);
    if (gap && !CurrentParams().languages.korean)
        windows.LowerSoftHigh(GapAt(*gap).start);
}

void CSecondPassSplitter::OnIncomingArc(CImageRecognizer& cell)
{
    CProportionalSplitter::OnIncomingArc(cell);
    // The flag is set only when a tail is really absorbed, so a later cell may still trigger the
    // attempt if this one finds nothing.
    if (!hasAbsorbedTail_ && cell.TopQuality() >= CellQuality::Good && DescenderTailGrids().Has(cell.TopGrapheme()))
        AbsorbTail();
}

// The cut goes through a tail that lies under the next letter; that letter is better read from where the tail ends.
void CSecondPassSplitter::AbsorbTail()
{
    const int h = XHeight();
    const int x = Cut().Right();
    const std::vector<int>& bottom = Line().CutFinder().Profiles().lower;
    // Rows grow downwards, so the ink at the cut must reach at least a tenth of the x-height below
    // the base line. The range test on x also guards the index into the profile.
    if (!CrossesInk() || Cut().Width() != 0 || x <= 0 || x >= Line().Image().Width()
        || bottom[x] - BaseLine().row < h / 10)
        return;
    const CRLEBound& end = Fragment().EndBound();
    // The search stays inside the piece, before the next gap and within a quarter of the x-height.
    // With an x-height of 24 it tries x + 1 to x + 6.
    const int limit = std::min({ end.Left(), end.Right(), x + h / 4 + 1, NextGap() ? NextGap()->start : INT_MAX });
    for (int tailEnd = x + 1; tailEnd < limit; ++tailEnd) {
        // The tail ends where the lower edge jumps up by a sixth of the x-height: 4 rows for 24.
        // At least one row is required, or a tiny print would match at once.
        if (bottom[x] - bottom[tailEnd] >= std::max(1, h / 6)) {
            Absorb(GetVertexAtCut(CutAtColumn(tailEnd)), AbsorbMode::ForceMerge);
            hasAbsorbedTail_ = true;
            return;
        }
    }
}

bool CSecondPassSplitter::IsImplausibleArc(const CImageRecognizer& cell) const
{
    const GridId top = cell.TopGrapheme();
    const auto eitherCutIs = [&](auto test) { return test(cell.GetStartCutClass()) || test(cell.GetEndCutClass()); };
    if (CrossesInk() && cell.EndCut().CrossesInk()) {
        const auto isMoreThanACorner = [](CutLocation cut) { return cut != CutLocation::Diagonal; };
        if (LowDoubleQuoteGrids().Has(top) || (DotCommaGrids().Has(top) && eitherCutIs(isMoreThanACorner)))
            return true;
    }
    if (cell.HasInkCut()) {
        // A slice of a stem looks like a stick, and what is left of an underline like a mark.
        if ((StickLikeGrids().Has(top) && eitherCutIs([](CutLocation cut) { return cut == CutLocation::Full; }))
            || (Line().Params().textType.Has(TextType::NoSpacingRules) && NarrowOrBracketGrids().Has(top)))
            return true;
    }
    // The ink of the cell lies wholly before the cut it is supposed to start at.
    return cell.Image().rect.right < Cut().Left();
}

bool CSecondPassSplitter::SaysNothingOfItsEnd(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    return NarrowShapeGrids().Has(top) || (DescenderTailGrids().Has(top) && cell.EndCut().CrossesInk());
}

void CSecondPassSplitter::NarrowByConfirmedArc(const CImageRecognizer& cell)
{
    const GridId cached = cell.cacheVariant.grid;
    const CCellEnd end(cell);
    const bool mayBeTwo = HMDGrids().Has(cached);
    if (Shapes::CachedWhole().Has(cached)) {
        if (end.isInk) {
            // A "d" that ends in ink does not move the hard low limit, but it still lowers the
            // soft high one. For other shapes an end at 100 with a slack of 4 leaves 96 and 104.
            if (cached != "d"_grid)
                windows.RaiseHardLow(end.x - end.slack);
            windows.LowerSoftHigh(end.x + end.slack);
        } else {
            windows.RaiseLow(end.leftmostX, cell.GetInnerGapCount() < 1 || ArcCount() != 1);
            windows.LowerHigh(end.x + end.slack, !HasWiderGapAhead(cell));
        }
    }
    if (!end.isInk && Shapes::CachedOpen().Has(cached)) {
        // An open shape may yet prove to be part of a wider letter, so a third of the x-height is
        // left beyond its end: 110 for an end at 100 and an x-height of 30. The shapes in CVGrids
        // get no such limit.
        windows.RaiseLow(end.leftmostX, cell.GetInnerGapCount() < 1);
        if (!CVGrids().Has(cached))
            windows.LowerHardHigh(end.x + XHeight() / 3);
    }
    if (Shapes::CachedWide().Has(cached))
        windows.LowerHardHigh(end.x + end.slack);
    else if (!end.isInk && !mayBeTwo)
        windows.RaiseSoftLow(end.leftmostX);
    if (Shapes::CachedTwoStems().Has(cached)) {
        if (!end.isInk && !mayBeTwo)
            windows.RaiseSoftLow(end.x);
        // Leaves room for as much again as the cell itself: one 40 columns wide that ends at 100
        // moves the limit to 140.
        windows.LowerHardHigh(end.x + cell.Image().Width());
    }
}

void CSecondPassSplitter::NarrowByArc(const CImageRecognizer& cell)
{
    // Unlike a cached answer, a plain reading counts here only if it is good and both sides of the
    // cell are free of ink cuts.
    if (cell.TopQuality() < CellQuality::Good || cell.HasInkCut())
        return;
    const GridId top = cell.TopGrapheme();
    const CCellEnd end(cell);
    if (Shapes::ReadWhole().Has(top)) {
        windows.RaiseSoftLow(end.x);
        windows.LowerHigh(end.x + end.slack, !HasWiderGapAhead(cell));
    } else if (Shapes::ReadOpen().Has(top) && !IsPossiblyMergedLetter(cell, MergeDoubt::Any)) {
        windows.RaiseSoftLow(end.x);
    }
    if (Shapes::ReadWide().Has(top))
        windows.LowerHardHigh(end.x + end.slack);
}

void CSecondPassSplitter::NarrowByDevelopedArc(const CImageRecognizer& cell)
{
    const GridId top = cell.TopGrapheme();
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    // A positive width means that white columns separate the letter from the next one.
    const bool standsFree = end.Width() > 0 && (Shapes::ReadWhole().Has(top) || Shapes::ReadOpen().Has(top));
    const bool isSure = IsCachedWhole(cell);
    if (SaysNothingOfItsEnd(cell) || (!standsFree && !isSure))
        return;
    // Doubt about merging holds back the low limit alone; the high one below is lowered in either
    // case.
    if (!IsPossiblyMergedLetter(cell, MergeDoubt::Strong))
        windows.RaiseLow(end.Left(), isSure);
    windows.LowerHigh(end.Left(), !HasWiderGapAhead(cell));
}

void CSecondPassSplitter::ForbidCutsInsideCachedLetter(const CImageRecognizer& cell)
{
    const GridId cached = cell.cacheVariant.grid;
    const int x = cell.EndCut().Cut().Left();
    // The two tests are separate: a cached whole letter moves the hard limit, while other reliable
    // shapes move the soft one unless they are wide or in HMDGrids.
    if (IsCachedWhole(cell))
        windows.RaiseHardLow(x);
    if (cell.HasReliableCacheVariant() && !Shapes::CachedWide().Has(cached) && !HMDGrids().Has(cached))
        windows.RaiseSoftLow(x);
}

void CSecondPassSplitter::NarrowByFinalArc(const CImageRecognizer& cell)
{
    if (!MayHoldTwoLetters(cell.TopGrapheme()) && !IsPossiblyMergedLetter(cell, MergeDoubt::Strong))
        windows.RaiseSoftLow(cell.EndCut().Cut().Left());
    ForbidCutsInsideCachedLetter(cell);
}

void CSecondPassSplitter::NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next)
{
    const GridId top = cell.TopGrapheme();
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    // The next cell vouches for this one's end if it is solid. Its own reading counts after a
    // clean cut; after a cut through ink its cached answer must be reliable.
    const bool isNextSolid = (!end.CrossesInk() && SolidShapeGrids().Has(next.TopGrapheme()))
                             || (next.HasReliableCacheVariant() && SolidShapeGrids().Has(next.cacheVariant.grid));
    if (SaysNothingOfItsEnd(cell) || !isNextSolid)
        return;
    if (!IsPossiblyMergedLetter(cell, MergeDoubt::Strong)) {
        if (!MayHoldTwoLetters(top))
            windows.RaiseSoftLow(end.Left());
        ForbidCutsInsideCachedLetter(cell);
    }
    // A narrow stem may be the first part of a broader letter, so the high side stays open for it
    // here.
    if (!NarrowStemGrids().Has(top))
        windows.LowerHigh(end.Left(), !(end.CrossesInk() && end.Width() < 0));
    // This also applies to narrow stems, which the step above leaves out.
    if (cell.cacheVariant.grid == NoGrid)
        windows.LowerSoftHigh(end.Left());
}

} // namespace Kestrel
