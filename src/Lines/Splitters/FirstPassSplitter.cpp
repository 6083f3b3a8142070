/*
 * Narrows the windows in which the next cut may fall, first from the gaps and the zones of the
 * text layer, then from the cells read so far. Each step runs the italic splitter's rule first and
 * tightens its outcome, and the steps that judge cells stop once the windows are closed. A
 * confirmed cell, a single read cell and a pair of neighbours give separate evidence, all of it
 * kept in the shared windows. Soft and hard limits are set separately, so weaker evidence can move
 * the soft ones alone.
 */
#include "Lines/Splitters/FirstPassSplitter.h"

#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Graph/CellQuality.h"
#include "Lines/Splitters/MergedLetterTests.h"
#include "Lines/Splitters/ShapeClasses.h"

namespace Kestrel {

namespace {

// Sure quality is required in both cases; a reliable cache reading merely admits a second set of
// letters.
bool IsWellReadLetter(const CImageRecognizer& cell)
{
    return cell.TopQuality() >= CellQuality::Sure
           && (Shapes::ReadLetters().Has(cell.TopGrapheme())
               || (cell.HasReliableCacheVariant() && Shapes::CachedLetters().Has(cell.cacheVariant.grid)));
}

} // namespace

std::unique_ptr<CRasterImageSplitter> CFirstPassSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CFirstPassSplitter>(std::move(cut), BaseLine().row, Fragment());
}

void CFirstPassSplitter::Prepare()
{
    CItalicSplitter::Prepare();
    const int narrowest = Fragment().NarrowestLetterWidth();
    // The end of the piece caps the lower limit. With a cut at 100 and a narrowest letter of 6 the
    // limit is 106, but 103 if the piece ends there.
    windows.RaiseLow(std::min(Cut().Right() + narrowest, Fragment().EndBound().Left()), CrossesInk());
    if (const CGap* gap = NextGap())
        windows.LowerSoftHigh(gap->start - narrowest);
    FollowCutZones();
}

// The next cut belongs where the next glyph of the text layer ends.
void CFirstPassSplitter::FollowCutZones()
{
    const int tolerance = Vsk::RoundDivide(14 * XHeight(), 100);
    const std::vector<CCutZone>& zones = Line().LayerMatch().zones;
    const auto zone = std::ranges::find_if(zones, [&](const CCutZone& zone) {
        return zone.start >= Cut().Right() || zone.end > windows.hardLow + tolerance;
    });
    if (zone == zones.end())
        return;
    // A zone that began before this cut is already partly used up, so its own end says little; the
    // end of the following zone serves as the limit. A zone well ahead of the cut bounds the
    // window on both sides.
    if (zone->start < Cut().Right()) {
        if (zone + 1 != zones.end())
            windows.LowerHardHigh(zone[1].end);
    } else if (zone->origin >= Cut().Right() + tolerance) {
        windows.RaiseHardLow(std::min(zone->start, Fragment().EndBound().Left()));
        windows.LowerHardHigh(zone->end);
    }
}

// Stricter than the italic rule, which lets a dot or comma end in ink if the end cut is diagonal.
bool CFirstPassSplitter::IsImplausibleArc(const CImageRecognizer& cell) const
{
    return (cell.EndCut().CrossesInk() && DotCommaGrids().Has(cell.TopGrapheme()))
           || CItalicSplitter::IsImplausibleArc(cell);
}

void CFirstPassSplitter::NarrowByConfirmedArc(const CImageRecognizer& cell)
{
    CItalicSplitter::NarrowByConfirmedArc(cell);
    if (!windows.IsOpen())
        return;
    const GridId cached = cell.cacheVariant.grid;
    const CCellEnd end(cell);
    if (!end.isInk && Shapes::CachedOpen().Has(cached))
        windows.LowerHardHigh(end.x + XHeight() / 3);
    if (!Fragment().Flags().Has(FragmentFlag::StrictCuts))
        return;
    // A stick may be the first stem of a wider letter, so it sets a lower limit and no upper one.
    if (StickLikeGrids().Has(cached)) {
        windows.RaiseHardLow(end.x);
        return;
    }
    if (!end.isInk)
        windows.LowerSoftHigh(end.x);
    // A cell 20 columns wide that ends at 120 leaves room up to 135. A wide letter leaves none
    // beyond its end.
    windows.LowerHardHigh(end.x + (Shapes::CachedWide().Has(cached) ? 0 : 3 * cell.Image().Width() / 4));
}

void CFirstPassSplitter::NarrowByArc(const CImageRecognizer& cell)
{
    CItalicSplitter::NarrowByArc(cell);
    const GridId top = cell.TopGrapheme();
    const int quality = cell.TopQuality();
    const CCellEnd end(cell);
    // In poor print, a letter need only be nearly as good as the others.
    constexpr int MaxLag = 15;
    // Where 60 is expected, a quality of 46 passes and 45 does not.
    const bool isGoodEnough = quality >= CellQuality::Good || Fragment().ExpectedQuality() - quality < MaxLag;
    if (!windows.IsOpen() || !isGoodEnough || end.isInk || GetGlobalTranslationTable().GetTextLength(top) > 1
        || LetterLigatureGrids().Has(top))
        return;
    const bool isWide = Shapes::ReadWide().Has(top);
    const bool isWhole = Shapes::ReadWhole().Has(top);
    const bool isConvincing = quality >= (isWide ? CellQuality::Sure : CellQuality::Good)
                              || (!CrossesInk() && (isWhole || Shapes::ReadOpen().Has(top)));
    if (isConvincing && !IsPossiblyMergedLetter(cell, MergeDoubt::Any))
        windows.RaiseSoftLow(end.leftmostX);
    if (!CrossesInk() && (isWide || isWhole))
        windows.LowerHigh(end.x + end.slack, isWide || !HasWiderGapAhead(cell));
}

void CFirstPassSplitter::NarrowByArcPair(const CImageRecognizer& cell, const CImageRecognizer& next)
{
    CItalicSplitter::NarrowByArcPair(cell, next);
    if (!windows.IsOpen() || SaysNothingOfItsEnd(cell))
        return;
    const CCellEnd end(cell);
    const bool isOneLetter = !IsPossiblyMergedLetter(cell, MergeDoubt::Strong);
    const bool isNextSolid = SolidShapeGrids().Has(next.TopGrapheme());
    if (IsWellReadLetter(cell) && IsWellReadLetter(next)) {
        if (isOneLetter)
            windows.RaiseSoftLow(end.x);
        windows.LowerHigh(end.x, isNextSolid);
    }
    // What follows is evidence from the right: a solid neighbour marks where this cell must have
    // ended, even if the cell itself is not well read.
    if (!isNextSolid)
        return;
    if (isOneLetter && !Shapes::ReadWide().Has(cell.TopGrapheme()))
        windows.RaiseSoftLow(end.x);
    if (cell.HasReliableCacheVariant() && !Shapes::CachedWide().Has(cell.cacheVariant.grid))
        windows.RaiseLow(end.x, Shapes::CachedWhole().Has(cell.cacheVariant.grid));
    // A narrow stem that ends in ink may be part of a broader letter, so it does not fix the upper
    // limit.
    if (!(end.isInk && NarrowStemGrids().Has(cell.TopGrapheme())))
        windows.LowerHardHigh(end.x);
}

} // namespace Kestrel
