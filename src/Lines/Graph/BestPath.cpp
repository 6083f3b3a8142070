/*
 * Finds the cheapest chain of cells from the first cut of a fragment to its last. The search runs
 * backwards from the last cut and keeps, for each cut number, the best cell to leave by and the
 * cost from there to the end, so that the path can then be read off forwards. A cell costs what
 * its usable reading lacks to Perfect, weighted by its width.
 */
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Translations/GlobalTranslationTable.h"
#include "Lines/Graph/GraphPasses.h"
#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

namespace {

constexpr int LigaturePenalty = 5;
constexpr int RasterOnlyPenalty = 5;

// Thai letters are stacked with their marks, so several characters in a cell are the rule there.
bool IsLigature(GridId grapheme)
{
    const CTranslationTable& table = GetGlobalTranslationTable();
    if (table.GetTextLength(grapheme) < 2)
        return false;
    const char16_t first = table.GetTranslations(grapheme).front().text.front();
    return first < u'\u0E00' || first > u'\u0E7F';
}

int GetPathQuality(const CImageRecognizer& cell, const CGridSet& alphabet)
{
    const bool isBetweenInk =
        cell.StartCut().GetCutKind() == CutKind::ThroughInk && cell.EndCut().GetCutKind() == CutKind::ThroughInk;
    // The first reading that is in the alphabet and, between two cuts through ink, is not in a
    // script position decides. One of quality 80 that is a ligature and known from the raster
    // classifier alone counts as 70.
    for (const CRecVariant& variant : cell.result) {
        if (alphabet.Has(variant.grid) && !(isBetweenInk && variant.flags.HasAny(ScriptPositionFlags))) {
            using enum VariantFlag;
            const bool isRasterOnly = (variant.flags & VariantFlags{ Cache, Omnifont, Raster, Contour }) == Raster;
            return variant.quality - (IsLigature(variant.grid) ? LigaturePenalty : 0)
                   - (isRasterOnly ? RasterOnlyPenalty : 0);
        }
    }
    // Without a usable reading the cell stays in the search, at the full cost of Perfect.
    return 0;
}

bool WinsTie(const CImageRecognizer& cell, const CImageRecognizer& rival)
{
    return !cell.result.empty() && !rival.result.empty() && cell.result[0].IsBetterThan(rival.result[0]);
}

} // namespace

std::vector<CImageRecognizer*> FindBestPath(const CLineFragment& fragment)
{
    if (fragment.IsEmpty())
        return {};
    struct CWayToEnd {
        CImageRecognizer* cell = nullptr;
        int cost = 0;
    };
    const CGridSet& alphabet = CurrentParams().alphabet;
    std::vector<CWayToEnd> ways(fragment.LastCut()->number + 1);
    for (const CImageSplitter* cut = fragment.LastCut(); cut != nullptr; cut = cut->PreviousCut()) {
        CWayToEnd& best = ways[cut->number];
        for (CImageRecognizer& cell : cut->Cells()) {
            const int fault = (CellQuality::Perfect - GetPathQuality(cell, alphabet)) * cell.WidthFactor();
            // The backward order has already settled the cut at which the cell ends.
            const int cost = ways[cell.EndCut().number].cost + Vsk::RoundDivideAwayFromZero(fault, cell.UnitWidth);
            if (best.cell == nullptr || cost < best.cost || (cost == best.cost && WinsTie(cell, *best.cell)))
                best = { &cell, cost };
        }
    }
    std::vector<CImageRecognizer*> path;
    for (CImageRecognizer* cell = ways[0].cell; cell != nullptr; cell = ways[cell->EndCut().number].cell)
        path.push_back(cell);
    return path;
}

} // namespace Kestrel
