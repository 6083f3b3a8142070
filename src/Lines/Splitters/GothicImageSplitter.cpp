/*
 * Bounds the search for the next cut by the first real gap ahead and turns down readings that a
 * wrong cut would produce. Preparation happens once the base class has set up the windows and
 * gapLimit, both of which it relies on. The plausibility test looks at the kind of the cuts on
 * either side as well as at the grapheme.
 */
#include "Lines/Splitters/GothicImageSplitter.h"

#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

CGothicImageSplitter::CGothicImageSplitter(CLineBoundsIterator cut, int baseRow, CLineFragment& fragment)
    : CProportionalSplitter(std::move(cut), baseRow, fragment)
{
}

std::unique_ptr<CRasterImageSplitter> CGothicImageSplitter::CreateSplitterOfSameKind(CLineBoundsIterator cut) const
{
    return std::make_unique<CGothicImageSplitter>(std::move(cut), BaseLine().row, Fragment());
}

void CGothicImageSplitter::Prepare()
{
    CProportionalSplitter::Prepare();
    // Only a gap whose sides overhang each other may lie inside a letter that touches its neighbour.
    for (int index = Cut().GapIndex() + 1; index <= gapLimit; ++index) {
        // With an x-height of 30, a gap of width -2 stops the search, while one of -3 is passed
        // over.
        if (GapAt(index).Width() > -(XHeight() / 10)) {
            windows.LowerSoftHigh(GapAt(index).start);
            break;
        }
    }
}

bool CGothicImageSplitter::IsImplausibleArc(const CImageRecognizer& cell) const
{
    const GridId top = cell.TopGrapheme();
    if (cell.EndCut().CrossesInk() && DotCommaGrids().Has(top))
        return true;
    // A fair cache reading of the same grapheme overrides the tests below, but not the one for
    // dots and commas.
    if (top == cell.cacheVariant.grid && cell.cacheVariant.quality >= CellQuality::Fair)
        return false;
    const auto splitsStem = [](CutLocation cut) {
        return cut == CutLocation::Full || cut == CutLocation::FullBroken || cut == CutLocation::LongBroken;
    };
    if ("g_l g_c"_grids.Has(top))
        return splitsStem(cell.GetStartCutClass()) || splitsStem(cell.GetEndCutClass());
    return cell.GetInnerGapCount() >= 1 && "g_ft g_st"_grids.Has(top);
}

} // namespace Kestrel
