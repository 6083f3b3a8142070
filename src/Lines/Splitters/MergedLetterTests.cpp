/*
 * Tests a cell for signs that its cuts are wrong although it reads well. One function looks for a
 * letter that two others can imitate, the other for a break inside a letter at its right end. Both
 * just inspect the cell and the gaps of its line, and change nothing.
 */
#include "Lines/Splitters/MergedLetterTests.h"

#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Lines/Graph/ImageSplitter.h"

namespace Kestrel {

bool IsPossiblyMergedLetter(const CImageRecognizer& cell, MergeDoubt doubt)
{
    const GridId top = cell.TopGrapheme();
    const bool hasOmnifont = !cell.result.empty() && cell.result[0].Has(VariantFlag::Omnifont);
    // Without an omnifont reading the confidence is 0, so the letter stays in doubt even when
    // strong doubt is asked for.
    const int confidence = hasOmnifont ? cell.result[0].omnifont.confidence : 0;
    return (MNDGrids().Has(top) && (doubt == MergeDoubt::Any || confidence < CellQuality::Good))
           || (top == "d"_grid && cell.EndCut().CrossesInk())
           || (UStemGrids().Has(top) && 10 * cell.Image().Height() >= 11 * cell.Image().xHeight)
           || (WideStemGrids().Has(top) && confidence < CellQuality::Poor)
           || (cell.state.overreachesGlyph && cell.result.FindGrapheme("f"_grid) != nullptr);
}

bool HasWiderGapAhead(const CImageRecognizer& cell)
{
    const CLineBoundsIterator& end = cell.EndCut().Cut();
    const std::vector<CGap>& gaps = end.Line().Gaps();
    const int h = end.Line().XHeight();
    if (end.CrossesInk() || end.Width() >= h / 8 || end.GapIndex() + 1 >= std::ssize(gaps))
        return false;
    const CGap& next = gaps[end.GapIndex() + 1];
    // With an x-height of 24, the end gap must be under 3 columns wide and the next must start
    // less than 8 columns on. A next gap whose sides overhang counts as 0 wide.
    return next.start - end.Right() < h / 3 && end.Width() <= std::max(0, next.Width());
}

} // namespace Kestrel
