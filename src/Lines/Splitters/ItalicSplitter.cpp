/*
 * Decides how far ahead an italic cut looks and where its next cut may fall. Preparation sets
 * gapLimit at a nearby gap, and arcs or absorbed cuts that reach this limit may push it outwards,
 * one gap at a time. Readings made of joining strokes are turned down. Those that remain narrow
 * the windows on top of what the base class has done, from the cache's reading and from the top
 * variant in turn.
 */
#include "Lines/Splitters/ItalicSplitter.h"

#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Graph/CellQuality.h"
#include "Lines/Splitters/MergedLetterTests.h"
#include "Lines/Splitters/ShapeClasses.h"

namespace Kestrel {

std::unique_ptr<CRasterImageSplitter> CItalicSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CItalicSplitter>(std::move(cut), BaseLine().row, Fragment());
}

void CItalicSplitter::Prepare()
{
    CSecondPassSplitter::Prepare();
    if (const CGap* gap = NextGap()) {
        // A cut in ink looks no further than the very next gap. One in white goes on to the next
        // ordinary gap, or keeps the inherited limit if there is none.
        gapLimit = std::min(gapLimit, CrossesInk() ? Cut().GapIndex() + 1 : FindOrdinaryGap(1).value_or(gapLimit));
        windows.LowerHigh(gap->start, CrossesInk());
    }
}

void CItalicSplitter::LookBeyond(const CImageSplitter& cut)
{
    // Just a clean cut at or past the limit, at a gap that is not Narrow, extends the search.
    // LastGap keeps the limit inside the piece.
    if (!cut.CrossesInk() && cut.Cut().GapIndex() >= gapLimit && cut.Gap().kind != GapKind::Narrow)
        gapLimit = std::min(gapLimit + 1, LastGap());
}

void CItalicSplitter::OnArcAdded(CImageRecognizer& cell)
{
    const CMetricImage& image = cell.Image();
    const GridId top = cell.TopGrapheme();
    // With a line height of 30 and an image no taller, a width of 14 is narrow and 15 is not.
    const bool isNarrow = 2 * image.Width() < std::max(image.lineHeight, image.Height());
    // The limit is moved before the base class handles the arc, so it already sees the wider
    // search.
    if (isNarrow && (cell.TopQuality() < 40 || SmallPunctuationGrids().Has(top) || StickGrids().Has(top)))
        LookBeyond(cell.EndCut());
    CSecondPassSplitter::OnArcAdded(cell);
}

void CItalicSplitter::Absorb(CImageSplitter& other, AbsorbMode mode)
{
    LookBeyond(other);
    CSecondPassSplitter::Absorb(other, mode);
}

bool CItalicSplitter::IsImplausibleArc(const CImageRecognizer& cell) const
{
    const GridId top = cell.TopGrapheme();
    const CMetricImage& image = cell.Image();
    const int h = XHeight();
    // The hairlines that join italic letters look like small slashes, dashes and quotes.
    if (CrossesInk() && cell.EndCut().CrossesInk() && DashQuoteSlashGrids().Has(top)) {
        // With an x-height of 20, a slash under 20 rows, a dash of up to 6 columns or a quote of
        // up to 16 rows is taken for a hairline.
        const bool isHairline = SlashGrids().Has(top) ? image.Height() < h
                                : top == "-"_grid     ? 3 * image.Width() <= h
                                                      : 5 * image.Height() <= 4 * h;
        if (isHairline)
            return true;
    }
    return (cell.EndCut().CrossesInk() && DotCommaGrids().Has(top) && cell.GetEndCutClass() != CutLocation::Diagonal)
           || (cell.HasInkCut() && LowDoubleQuoteGrids().Has(top)) || CSecondPassSplitter::IsImplausibleArc(cell);
}

void CItalicSplitter::NarrowByConfirmedArc(const CImageRecognizer& cell)
{
    CSecondPassSplitter::NarrowByConfirmedArc(cell);
    if (!windows.IsOpen())
        return;
    const GridId cached = cell.cacheVariant.grid;
    const CCellEnd end(cell);
    // Ink leaves the exact end in doubt, so the lower limit is held back by the slack. After a
    // white gap, the leftmost column of the end is used instead.
    if (!end.isInk && GetGlobalTranslationTable().GetTextLength(cached) <= 1)
        windows.RaiseSoftLow(end.leftmostX);
    else if (end.isInk && Shapes::CachedTwoStems().Has(cached) && !HMDGrids().Has(cached))
        windows.RaiseSoftLow(end.x - end.slack);
}

void CItalicSplitter::NarrowByArc(const CImageRecognizer& cell)
{
    CSecondPassSplitter::NarrowByArc(cell);
    if (!windows.IsOpen() || cell.TopQuality() < CellQuality::Good)
        return;
    const GridId top = cell.TopGrapheme();
    const CCellEnd end(cell);
    const bool isOneLetter = !IsPossiblyMergedLetter(cell, MergeDoubt::Any);
    // A wide letter may be two run together, so it limits the far side but does not rule out an
    // earlier cut.
    if (Shapes::ReadWide().Has(top))
        windows.LowerHigh(end.x + end.slack, !end.isInk);
    else if (!end.isInk && isOneLetter && !StemPairGrids().Has(top))
        windows.RaiseSoftLow(end.x);
    // The shape sets are tested independently, so a grapheme found in several of them has all
    // their limits applied.
    if (Shapes::ReadWhole().Has(top)) {
        if (isOneLetter)
            windows.RaiseSoftLow(end.isInk ? end.x - end.slack : end.x);
        windows.LowerHigh(end.x + end.slack, !end.isInk && !HasWiderGapAhead(cell));
    }
    if (!end.isInk && Shapes::ReadOpen().Has(top)) {
        if (isOneLetter)
            windows.RaiseSoftLow(end.x);
        // An open shape may lack its right edge; a third of an x-height is left for it.
        windows.LowerHardHigh(end.x + XHeight() / 3);
    }
    // The cell may be the first half of a letter twice as wide: 18 columns ending at 118 allow a
    // cut up to 136.
    if (Shapes::ReadTwoStems().Has(top))
        windows.LowerHigh(end.x + cell.Image().Width(), !end.isInk);
}

} // namespace Kestrel
