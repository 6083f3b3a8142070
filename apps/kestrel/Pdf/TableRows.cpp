#include "Bounds.h"
#include "Pdf/LayerSteps.h"

#include <map>

namespace Kestrel {
namespace {

// Between the sides of two cells.
constexpr int MaxGap = 8;
// In ems.
constexpr double MaxRowHeight = 8;

using CRules = std::multimap<int, CRect>;

// The upper and lower sides of cells by their heights, each joined to those that it goes on with. The shade behind a
// row parts it from others as rules do.
CRules JoinSides(std::span<const CRect> rulings, std::span<const CLayerDrawing> paths)
{
    std::vector<CRect> sides;
    const auto addSides = [&](const CRect& box) {
        if (box.Width() > MaxGap)
            for (const int y : { box.top, box.bottom })
                sides.emplace_back(box.left, y, box.right, y);
    };
    std::ranges::for_each(rulings, addSides);
    for (const CLayerDrawing& path : paths)
        if (path.bounds.Height() > MaxGap)
            addSides(path.bounds);
    std::ranges::sort(sides, {}, &CRect::left);
    CRules rules;
    for (const CRect& side : sides) {
        const auto end = rules.upper_bound(side.top + MaxGap);
        const auto rule = std::find_if(rules.lower_bound(side.top - MaxGap), end,
                                       [&](const auto& known) { return side.left <= known.second.right + MaxGap; });
        if (rule == end)
            rules.emplace(side.top, side);
        else
            rule->second.right = std::max(rule->second.right, side.right);
    }
    return rules;
}

// Between the nearest rules that reach across the line and beyond it, as no underline does. Those of a row are of one
// length. Empty if there are none.
CRect FindRow(const CLayerLine& line, const CRules& rules)
{
    // In ems.
    constexpr double MinPadding = 0.1;
    const int padding = static_cast<int>(MinPadding * line.fontSize);
    const int maxHeight = static_cast<int>(MaxRowHeight * line.fontSize);
    const auto isSide = [&](const auto& rule) {
        return rule.second.left < line.box.left - padding && line.box.right + padding < rule.second.right;
    };
    const auto next = rules.upper_bound(line.baseLine);
    const auto end = rules.upper_bound(line.baseLine + maxHeight);
    const auto lower = std::find_if(next, end, isSide);
    const auto start = std::reverse_iterator(rules.lower_bound(line.baseLine - maxHeight));
    const auto upper = std::find_if(std::reverse_iterator(next), start, isSide);
    if (lower == end || upper == start || lower->first - upper->first > maxHeight
        || std::abs(lower->second.left - upper->second.left) > MaxGap
        || std::abs(lower->second.right - upper->second.right) > MaxGap)
        return {};
    return { upper->second.left, upper->first, upper->second.right, lower->first };
}

// What was painted from top to bottom, such as the cells of one column.
using CStack = std::span<CLayerLine>;

std::vector<CStack> FindStacks(std::span<CLayerLine> strings)
{
    return SplitRuns(
        strings,
        [](const CLayerLine& above, const CLayerLine& line) {
            const double pitch = GetPitch(above, line);
            return pitch > 0 && pitch <= MaxRowHeight;
        });
}

struct CRow {
    CRect place;
    std::vector<CLayerLine> strings;
    // They were not painted one after the other, which would have shown how to read them.
    bool isGathered = false;
};

// Sorts the cells, unless one goes over others, as a heading over several columns does.
void SortCells(std::vector<CStack>& cells)
{
    const auto boxOf = [](CStack cell) { return BoundsOf(cell, &CLayerLine::box); };
    const auto overlap = [&](CStack cell, CStack next) { return boxOf(next).left < boxOf(cell).right; };
    std::vector<CStack> sorted = cells;
    std::ranges::stable_sort(sorted, {}, [&](CStack cell) { return boxOf(cell).left; });
    if (std::ranges::adjacent_find(sorted, overlap) == sorted.end())
        cells = std::move(sorted);
}

void AppendCells(CRow row, std::vector<CLayerLine>& strings)
{
    CLayerLine& first = row.strings.front();
    if (std::ranges::all_of(row.strings, [&](const CLayerLine& cell) { return AreInOneRow(first, cell); }))
        for (; row.strings.size() > 1; row.strings.pop_back())
            first.TakeGlyphs(row.strings.back());
    std::vector<CStack> cells = FindStacks(row.strings);
    const bool isRightToLeft = std::ranges::any_of(row.strings, BeginsRightToLeft);
    if (row.isGathered || isRightToLeft)
        SortCells(cells);
    if (isRightToLeft)
        std::ranges::reverse(cells);
    for (const CStack cell : cells)
        std::ranges::move(cell, std::back_inserter(strings));
}

} // namespace

void GatherTableRows(std::vector<CLayerLine>& strings, std::span<const CRect> rulings,
                     std::span<const CLayerDrawing> paths)
{
    const CRules rules = JoinSides(rulings, paths);
    std::vector<CRect> places;
    for (const CLayerLine& line : strings)
        places.push_back(FindRow(line, rules));

    std::vector<CRow> rows;
    for (size_t index = 0; index < strings.size(); ++index) {
        const CRect& place = places[index];
        const auto isWithin = [&](const CLayerLine& other) {
            return place.top <= other.baseLine && other.baseLine < place.bottom && place.left < other.box.right
                   && other.box.left < place.right;
        };
        // What else stands there keeps its order.
        auto row = std::find_if(place.IsEmpty() ? rows.rend() : rows.rbegin(), rows.rend(), [&](const CRow& known) {
            return known.place == place || std::ranges::any_of(known.strings, isWithin);
        });
        if (row == rows.rend() || row->place != place) {
            rows.push_back({ .place = place });
            row = rows.rbegin();
        }
        row->isGathered |= row != rows.rbegin();
        row->strings.push_back(std::move(strings[index]));
    }
    strings.clear();
    for (CRow& row : rows)
        AppendCells(std::move(row), strings);
}

} // namespace Kestrel
