#include "Recognizers/Accents/AccentCuts.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int MaxCuts = 4;

// The gap at which a scan stopped, followed to its end; 0 rows when the scan stopped in ink.
struct CLastGap {
    int rows = 0;
    // The first row after it.
    int end = 0;
};

// Walks from one edge of the cell to the limit, which it does not reach, and cuts at the first empty row of each gap
// that follows ink.
CLastGap CutAtGaps(std::span<const int> rowPixels, int direction, int limit, bool prefersInnerGap, CCutList& cuts)
{
    const int edge = direction > 0 ? 0 : static_cast<int>(rowPixels.size()) - 1;
    int y = edge;
    int gap = 0;
    int widestGap = 0;
    for (; (limit - y) * direction > 0; y += direction) {
        gap = rowPixels[y] > 0 ? 0 : gap + 1;
        if (gap == 1 && y != edge)
            cuts.rows.push_back(y);
        if (gap > widestGap || (prefersInnerGap && gap > 1 && gap == widestGap)) {
            cuts.best = cuts.GetCount() - 1;
            widestGap = gap;
        }
    }
    for (; gap > 0 && y >= 0 && y < std::ssize(rowPixels) && rowPixels[y] == 0; y += direction)
        ++gap;
    return { gap, y };
}

void RemoveLastCut(CCutList& cuts)
{
    cuts.rows.pop_back();
    cuts.best = std::min(cuts.best, cuts.GetCount() - 1);
}

// Marks lie outside the middle of the small letters: above the first of these rows, or from the second on.
CRowBand GetBodyCore(const CMetricImage& cell, bool isWeakCell)
{
    const int base = cell.baseLineOffset;
    const int third = std::min(base, cell.xHeight) / 3;
    const int top = std::max(0, isWeakCell ? std::min(base - 2 * third, cell.Height() - 1)
                                           : std::min(base, cell.Height()) - 2 * third);
    return { top, std::max(base - third, top + 1) };
}

void CutAtGapsAbove(const CMetricImage& cell, std::span<const int> rowPixels, int limit,
                    const CAccentCutOptions& options, CCutList& cuts)
{
    const CLastGap gap = CutAtGaps(rowPixels, 1, limit, options.hasStackedMarks, cuts);
    if (options.hasStackedMarks && cuts.GetCount() > 2)
        cuts.best = cuts.GetCount() - 1;
    // A wide gap among the small letters parts a colon or an equals sign, not a letter from its mark.
    if (!options.isWeakCell && cuts.GetCount() > 1 && gap.rows >= (cell.Height() - gap.end) / 3
        && cell.baseLineOffset - cell.xHeight < cuts.rows.back() + 3 * gap.rows / 4)
        RemoveLastCut(cuts);
}

void CutAtGapsBelow(const CMetricImage& cell, std::span<const int> rowPixels, int limit,
                    const CAccentCutOptions& options, CCutList& cuts)
{
    const CLastGap gap = CutAtGaps(rowPixels, -1, limit - 1, false, cuts);
    if (!options.isWeakCell && cuts.GetCount() > 1 && gap.rows >= gap.end / 2
        && cuts.rows.back() - cell.baseLineOffset < gap.rows / 2)
        RemoveLastCut(cuts);
}

// Takes a copy of the cell, since the searches leave their marks on it.
void CutThroughInk(CMetricImage cell, int lineBottom, CAccentCuts& cuts)
{
    const CRowBand core = GetBodyCore(cell, false);
    if (cuts.top.GetCount() == 1) {
        for (auto row = cell.FindTopSplit(); row && *row < core.top; row = cell.FindTopSplit(*row + 1))
            cuts.top.rows.push_back(*row);
        cuts.top.isThroughInk = cuts.top.GetCount() > 1;
    }
    if (cuts.bottom.GetCount() == 1) {
        for (auto row = cell.FindBottomSplit(lineBottom); row && *row > core.bottom;
             row = cell.FindBottomSplit(lineBottom, *row))
            cuts.bottom.rows.push_back(*row);
        cuts.bottom.isThroughInk = cuts.bottom.GetCount() > 1;
    }
}

} // namespace

void CCutList::Thin()
{
    const auto remove = [this](int index, int insteadOfBest) {
        index = index == best ? insteadOfBest : index;
        rows.erase(rows.begin() + index);
        best -= index < best ? 1 : 0;
    };
    while (GetCount() > MaxCuts + 1) {
        const int third = GetCount() / 3;
        remove(2 * third + 1, 2 * third);
        remove(third, third + 1);
    }
    if (GetCount() > MaxCuts) {
        const int index = best == 0 ? 1 : GetCount() / 2;
        remove(index, index + 1);
    }
}

CAccentCuts FindAccentCuts(const CMetricImage& cell, std::span<const int> rowPixels, const CAccentCutOptions& options)
{
    CAccentCuts cuts{ { { 0 } }, { { cell.Height() } } };
    if (cell.Height() < std::max(5, cell.xHeight / 2))
        return cuts;

    const CRowBand core = GetBodyCore(cell, options.isWeakCell);
    CutAtGapsAbove(cell, rowPixels, core.top, options, cuts.top);
    CutAtGapsBelow(cell, rowPixels, core.bottom, options, cuts.bottom);
    if (cell.rect.top == 0 || cell.rect.bottom == options.lineBottom)
        CutThroughInk(cell, options.lineBottom, cuts);

    cuts.top.Thin();
    cuts.bottom.Thin();
    VSK_ASSERT(cuts.top.rows.back() < cuts.bottom.rows.back());
    return cuts;
}

} // namespace Kestrel
