#include "Pdf/LayerSteps.h"

#include <map>
#include <optional>
#include <ranges>
#include <unicode/uchar.h>

namespace Kestrel {
namespace {

// Between the sides of two cells.
constexpr int MaxGap = 8;
// In ems.
constexpr double MaxRowHeight = 8;
// Fewer may be level by chance, as those of two addresses.
constexpr int MinRows = 6;

using CRules = std::multimap<int, CRect>;

// The upper and lower sides of cells by their heights, each joined to those that it goes on with.
CRules JoinSides(std::span<const CRect> drawings)
{
    std::vector<CRect> sides;
    for (const CRect& ruling : drawings)
        if (ruling.Width() > MaxGap)
            for (const int y : { ruling.top, ruling.bottom })
                sides.emplace_back(ruling.left, y, ruling.right, y);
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

using CRow = std::pair<const CRect*, const CRect*>;

// The nearest rules that reach across the line and beyond it, as no underline does. Those of a row are of one length.
std::optional<CRow> FindRow(const CLayerLine& line, const CRules& rules)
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
        return std::nullopt;
    return CRow(&upper->second, &lower->second);
}

// What was painted from top to bottom, such as the cells of one column.
using CStack = std::span<CLayerLine>;

std::vector<CStack> FindStacks(std::span<CLayerLine> strings)
{
    std::vector<CStack> stacks;
    for (size_t first = 0, end = 0; first < strings.size(); first = end) {
        const auto goesOn = [&] {
            const double pitch = GetPitch(strings[end - 1], strings[end]);
            return pitch > 0 && pitch <= MaxRowHeight;
        };
        for (end = first + 1; end < strings.size() && goesOn();)
            ++end;
        stacks.push_back(strings.subspan(first, end - first));
    }
    return stacks;
}

CRect BoxOf(CStack cell)
{
    CRect box;
    for (const CLayerLine& line : cell)
        box |= line.box;
    return box;
}

// Unless one goes over others, as a heading over several columns does.
void SortCells(std::vector<CStack>& cells)
{
    std::vector<CStack> sorted = cells;
    std::ranges::stable_sort(
        sorted, {}, [](CStack cell) { return BoxOf(cell).left; });
    const auto overlap = [](CStack cell, CStack next) { return BoxOf(next).left < BoxOf(cell).right; };
    if (std::ranges::adjacent_find(sorted, overlap) == sorted.end())
        cells = std::move(sorted);
}

// A row of a table, or what stands outside it.
struct CGroup {
    std::vector<CLayerLine> strings;
    // Its strings were not painted one after the other, which would have shown how to read them.
    bool isGathered = false;
};

std::vector<CLayerLine> OrderCells(std::vector<CGroup> groups)
{
    std::vector<CLayerLine> strings;
    for (auto& [row, isGathered] : groups) {
        if (std::ranges::all_of(row, [&](const CLayerLine& cell) { return AreInOneRow(row.front(), cell); }))
            for (; row.size() > 1; row.pop_back())
                row.front().TakeGlyphs(row.back());
        std::vector<CStack> cells = FindStacks(row);
        const bool isRightToLeft = std::ranges::any_of(row, BeginsRightToLeft);
        if (isGathered || isRightToLeft)
            SortCells(cells);
        if (isRightToLeft)
            std::ranges::reverse(cells);
        for (const CStack cell : cells)
            std::ranges::move(cell, std::back_inserter(strings));
    }
    return strings;
}

// Puts what stands between the same two rules together.
std::vector<CGroup> GatherRuledRows(std::vector<CLayerLine>& strings, const CRules& rules)
{
    std::vector<CGroup> groups;
    std::map<CRow, size_t> rows;
    for (CLayerLine& line : strings) {
        const std::optional<CRow> row = FindRow(line, rules);
        size_t group = row ? rows.emplace(*row, groups.size()).first->second : groups.size();
        // What stands between the same rules keeps its order.
        const auto isInRow = [&](const CLayerLine& other) {
            return row->first->top < other.baseLine && other.baseLine < row->second->top
                   && row->first->left < other.box.right && other.box.left < row->first->right;
        };
        const auto later = std::span(groups).subspan(std::min(group + 1, groups.size()));
        if (std::ranges::any_of(later, [&](const auto& other) { return std::ranges::any_of(other.strings, isInRow); }))
            group = rows[*row] = groups.size();
        if (group == groups.size())
            groups.emplace_back();
        groups[group].isGathered |= group + 1 < groups.size();
        groups[group].strings.push_back(std::move(line));
    }
    return groups;
}

// Rather than cells, even if these have several lines.
bool IsText(CStack column)
{
    int lines = 0;
    for (size_t index = 1; index < column.size(); ++index)
        lines += column[index].IsRunningText() && StandsRightUnder(column[index - 1], column[index]);
    return 2 * lines > std::ssize(column);
}

// Whether they have their lines on the same levels. Other text may stand above and below the table.
bool AreColumnsOfTable(CStack column, CStack next)
{
    if (IsText(column) || IsText(next))
        return false;
    std::vector<const CLayerLine*> rows;
    for (const CLayerLine& cell : next) {
        const auto nearest =
            std::ranges::lower_bound(column, cell.baseLine - int(cell.fontSize / 2), {}, &CLayerLine::baseLine);
        if (nearest != column.end() && AreInOneRow(*nearest, cell) && GapBetween(*nearest, cell) > 0)
            rows.push_back(&cell);
    }
    const auto countWithin = [&](CStack cells) {
        return std::ranges::count_if(cells, [&](const CLayerLine& cell) {
            return rows.front()->baseLine <= cell.baseLine && cell.baseLine <= rows.back()->baseLine;
        });
    };
    // A column may have a few entries only.
    return rows.size() == next.size()
           || (std::ssize(rows) >= MinRows
               && 5 * std::ssize(rows) >= 4 * std::min(countWithin(column), countWithin(next)));
}

// They may have units. The entries of an index begin with a letter.
bool HasFigures(CStack column)
{
    constexpr int LongestUnit = 3;
    const auto isFigure = [](const CLayerLine& cell) {
        const auto count = [&](auto kind) {
            return std::ranges::count_if(cell.glyphs, [&](const auto& glyph) { return kind(glyph.character->code); });
        };
        return count(u_isdigit) > 0 && count(u_isalpha) <= LongestUnit
               && !u_isalpha(cell.glyphs.front().character->code);
    };
    return std::ssize(column) >= MinRows && 2 * std::ranges::count_if(column, isFigure) > std::ssize(column);
}

// Under the heads of the columns, or the lower side of a shade behind these.
bool HaveHeadRule(std::span<const CStack> columns, const CRules& rules)
{
    CRect table;
    for (const CStack column : columns)
        table |= BoxOf(column);
    return std::ranges::any_of(rules, [&](const auto& rule) {
        const auto isUnderHead = [y = rule.first](CStack column) {
            return column.size() > 1 && column[0].baseLine < y && y < column[1].baseLine;
        };
        return rule.second.left <= table.left && table.right <= rule.second.right
               && std::ranges::all_of(columns, isUnderHead);
    });
}

// In ems.
double FindClosestPitch(CStack column)
{
    double closest = MaxRowHeight;
    for (size_t index = 1; index < column.size(); ++index)
        closest = std::min(closest, GetPitch(column[index - 1], column[index]));
    return closest;
}

// The base lines at which the rows begin. The key is a column whose cells have one line each.
std::vector<int> FindRowTops(std::span<const CStack> columns, CStack key)
{
    constexpr double MaxUnevenness = 1.1;
    const double linePitch = MaxUnevenness * std::ranges::min(columns | std::views::transform(FindClosestPitch));
    const bool areCellsApart = linePitch < FindClosestPitch(key);
    const auto belongsToCell = [&](const CLayerLine& above, const CLayerLine& line) {
        const auto isLevel = [&](CStack column) {
            return std::ranges::any_of(column, [&](const CLayerLine& other) { return AreInOneRow(line, other); });
        };
        const double pitch = GetPitch(above, line);
        return areCellsApart ? pitch <= linePitch
                             : pitch <= MaxLinePitch && !isLevel(key)
                                   && 2 * std::ranges::count_if(columns, isLevel) <= std::ssize(columns);
    };
    // The base lines of the first and the last line.
    std::vector<std::pair<int, int>> cells;
    for (const CStack column : columns)
        for (const CLayerLine& line : column)
            if (&line != &column.front() && belongsToCell(*(&line - 1), line))
                cells.back().second = line.baseLine;
            else
                cells.emplace_back(line.baseLine, line.baseLine);
    std::ranges::sort(cells);

    const int slip = static_cast<int>(key.front().fontSize / 2);
    std::vector<int> tops;
    int bottom = 0;
    for (const auto& [first, last] : cells) {
        if (tops.empty() || first > bottom + slip)
            tops.push_back(first);
        bottom = std::max(bottom, last);
    }
    return tops;
}

// The same for columns whose rows are shown by figures or by a rule under their heads.
std::vector<CGroup> GatherRowsOfColumns(std::vector<CLayerLine>& strings, const CRules& rules)
{
    std::vector<CGroup> groups;
    const std::vector<CStack> stacks = FindStacks(strings);
    for (auto first = stacks.begin(); first != stacks.end();) {
        CStack longest = *first;
        auto end = first + 1;
        for (; end != stacks.end() && AreColumnsOfTable(longest, *end); ++end)
            longest = end->size() > longest.size() ? *end : longest;
        std::span<const CStack> columns(first, end);
        auto key = std::ranges::find_if(columns, HasFigures);
        if (key == columns.end())
            key = columns.begin();
        if (!HasFigures(*key) && !HaveHeadRule(columns, rules))
            columns = columns.first(1);
        const std::vector<int> tops = FindRowTops(columns, *key);
        const auto table = groups.insert(groups.end(), tops.size(), { .isGathered = true });
        for (const CStack column : columns)
            for (CLayerLine& line : column)
                table[std::ranges::upper_bound(tops, line.baseLine) - tops.begin() - 1].strings.push_back(
                    std::move(line));
        first += std::ssize(columns);
    }
    return groups;
}

} // namespace

void GatherTableRows(std::vector<CLayerLine>& strings, std::span<const CRect> rulings,
                     std::span<const CLayerDrawing> paths)
{
    // The shade behind a row parts it from others as rules do.
    std::vector<CRect> drawings(rulings.begin(), rulings.end());
    for (const CLayerDrawing& path : paths)
        if (path.bounds.Height() > MaxGap)
            drawings.push_back(path.bounds);
    const CRules rules = JoinSides(drawings);
    strings = OrderCells(GatherRuledRows(strings, rules));
    strings = OrderCells(GatherRowsOfColumns(strings, rules));
}

} // namespace Kestrel
