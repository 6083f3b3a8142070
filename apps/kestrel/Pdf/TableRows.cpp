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
CRules JoinSides(std::span<const CRect> rulings)
{
    std::vector<CRect> sides;
    for (const CRect& ruling : rulings)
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
    if (std::ranges::adjacent_find(sorted, overlap) != sorted.end())
        return;
    if (std::ranges::any_of(sorted, [](CStack cell) { return BeginsRightToLeft(cell.front()); }))
        std::ranges::reverse(sorted);
    cells = std::move(sorted);
}

// Puts what stands between the same two rules together.
void GatherRuledRows(std::vector<CLayerLine>& strings, std::span<const CRect> rulings)
{
    const CRules rules = JoinSides(rulings);
    std::vector<std::vector<CLayerLine>> groups;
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
        if (std::ranges::any_of(later, [&](const auto& other) { return std::ranges::any_of(other, isInRow); }))
            group = rows[*row] = groups.size();
        if (group == groups.size())
            groups.emplace_back();
        groups[group].push_back(std::move(line));
    }
    strings.clear();
    for (std::vector<CLayerLine>& row : groups) {
        if (std::ranges::all_of(row, [&](const CLayerLine& cell) { return AreInOneRow(row.front(), cell); }))
            for (; row.size() > 1; row.pop_back())
                row.front().TakeGlyphs(row.back());
        std::vector<CStack> cells = FindStacks(row);
        SortCells(cells);
        for (const CStack cell : cells)
            std::ranges::move(cell, std::back_inserter(strings));
    }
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

bool HasFigures(CStack column)
{
    const auto isFigure = [](const CLayerLine& cell) {
        const auto has = [&](auto kind) {
            return std::ranges::any_of(cell.glyphs, [&](const auto& glyph) { return kind(glyph.character->code); });
        };
        return has(u_isdigit) && !has(u_isalpha);
    };
    return std::ssize(column) >= MinRows && 2 * std::ranges::count_if(column, isFigure) > std::ssize(column);
}

// In ems.
double FindClosestPitch(CStack column)
{
    double closest = MaxRowHeight;
    for (size_t index = 1; index < column.size(); ++index)
        closest = std::min(closest, GetPitch(column[index - 1], column[index]));
    return closest;
}

// A row begins at each figure. Where one is missing, it begins where most columns have a line, unless these are as
// close to those above them as the lines of a cell.
void AddRows(std::span<const CStack> columns, size_t figureColumn, std::vector<CLayerLine>& ordered)
{
    constexpr double MaxUnevenness = 1.1;
    const double linePitch = MaxUnevenness * std::ranges::min(columns | std::views::transform(FindClosestPitch));
    const bool haveLines = linePitch < FindClosestPitch(columns[figureColumn]);

    using CPlace = std::pair<size_t, CLayerLine*>; // its column
    std::vector<CPlace> cells;
    for (size_t column = 0; column < columns.size(); ++column)
        for (CLayerLine& cell : columns[column])
            cells.emplace_back(column, &cell);
    std::ranges::stable_sort(cells, {}, [](const CPlace& cell) { return cell.second->baseLine; });

    auto row = cells.begin();
    const auto closeRow = [&](auto end) {
        std::ranges::stable_sort(row, end, {}, &CPlace::first);
        for (; row != end; ++row)
            ordered.push_back(std::move(*row->second));
    };
    for (auto level = row; level != cells.end();) {
        const auto end = std::find_if_not(
            level, cells.end(), [&](const CPlace& cell) { return AreInOneRow(*level->second, *cell.second); });
        const bool areMost = 2 * (end - level) > std::ssize(columns);
        const double maxPitch = !areMost ? MaxLinePitch : haveLines ? linePitch : 0;
        const auto goesOn = [&](const CPlace& cell) {
            return std::any_of(row, level, [&](const CPlace& above) {
                const double pitch = above.first == cell.first ? GetPitch(*above.second, *cell.second) : 0;
                return pitch > 0 && pitch <= maxPitch;
            });
        };
        if (std::ranges::count(level, end, figureColumn, &CPlace::first) > 0 || std::none_of(level, end, goesOn))
            closeRow(level);
        level = end;
    }
    closeRow(cells.end());
}

// The same where no rule but a column of figures shows the rows.
void GatherRowsOfFigures(std::vector<CLayerLine>& strings)
{
    std::vector<CLayerLine> ordered;
    const std::vector<CStack> stacks = FindStacks(strings);
    for (auto first = stacks.begin(); first != stacks.end();) {
        CStack longest = *first;
        auto end = first + 1;
        for (; end != stacks.end() && AreColumnsOfTable(longest, *end); ++end)
            longest = end->size() > longest.size() ? *end : longest;
        const auto figures = std::find_if(first, end, HasFigures);
        if (figures != end)
            AddRows({ first, end }, figures - first, ordered);
        else
            std::ranges::for_each(first, end,
                                  [&](CStack stack) { std::ranges::move(stack, std::back_inserter(ordered)); });
        first = end;
    }
    strings = std::move(ordered);
}

} // namespace

void GatherTableRows(std::vector<CLayerLine>& strings, std::span<const CRect> rulings)
{
    GatherRuledRows(strings, rulings);
    GatherRowsOfFigures(strings);
}

} // namespace Kestrel
