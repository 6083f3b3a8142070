/*
 * Brings together lines that stand between the same two rules and merges them where they form one
 * table row. JoinSides turns the rulings into horizontal sides keyed by height, FindRow finds the
 * pair around a line, and GatherRuledRows groups the lines by that pair. A row is known by the
 * addresses of its two rules inside the multimap, so the rules must outlive the grouping
 * unchanged.
 */
#include "Pdf/LayerSteps.h"

#include <map>
#include <optional>

namespace Kestrel {
namespace {

// Between the sides of two cells.
constexpr int MaxGap = 8;

using CRules = std::multimap<int, CRect>;

// The upper and lower sides of cells by their heights, each joined to those that it goes on with.
CRules JoinSides(std::span<const CRect> rulings)
{
    std::vector<CRect> sides;
    for (const CRect& ruling : rulings)
        if (ruling.Width() > MaxGap)
            for (const int y : { ruling.top, ruling.bottom })
                sides.emplace_back(ruling.left, y, ruling.right, y);
    // From left to right, a side can only lengthen a rule at its right end, so the search below
    // need not compare left ends.
    std::ranges::sort(sides, {}, &CRect::left);
    CRules rules;
    for (const CRect& side : sides) {
        const auto end = rules.upper_bound(side.top + MaxGap);
        // With a rule from 0 to 100, a side at about the same height that starts at 108 lengthens
        // it, while one that starts at 109 begins a rule of its own.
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
    constexpr double MaxHeight = 8;
    const int padding = static_cast<int>(MinPadding * line.fontSize);
    const int maxHeight = static_cast<int>(MaxHeight * line.fontSize);
    const auto isSide = [&](const auto& rule) {
        // At a font size of 40 the padding is 4, so a line from 100 to 300 needs a rule that
        // starts before 96 and ends after 304.
        return rule.second.left < line.box.left - padding && line.box.right + padding < rule.second.right;
    };
    const auto next = rules.upper_bound(line.baseLine);
    const auto end = rules.upper_bound(line.baseLine + maxHeight);
    const auto lower = std::find_if(next, end, isSide);
    const auto start = std::reverse_iterator(rules.lower_bound(line.baseLine - maxHeight));
    // A reverse iterator yields the element before its base, so this walk begins with the last
    // rule at or above the base line and goes up.
    const auto upper = std::find_if(std::reverse_iterator(next), start, isSide);
    // Each search reaches maxHeight from the base line, so the two rules may be twice that apart
    // until this check. The ends are tested first, as they must not be dereferenced.
    if (lower == end || upper == start || lower->first - upper->first > maxHeight
        || std::abs(lower->second.left - upper->second.left) > MaxGap
        || std::abs(lower->second.right - upper->second.right) > MaxGap)
        return std::nullopt;
    return CRow(&upper->second, &lower->second);
}

} // namespace

void GatherRuledRows(std::vector<CLayerLine>& lines, std::span<const CRect> rulings)
{
    using CGroup = std::vector<CLayerLine>;
    const CRules rules = JoinSides(rulings);
    std::vector<CGroup> groups;
    std::map<CRow, size_t> rows;
    for (CLayerLine& line : lines) {
        const std::optional<CRow> row = FindRow(line, rules);
        // emplace keeps the group of a row already seen. Otherwise the index is one past the last
        // group, which is then added below.
        size_t group = row ? rows.emplace(*row, groups.size()).first->second : groups.size();
        // What stands between the same rules keeps its order.
        const auto isInRow = [&](const CLayerLine& other) {
            return row->first->top < other.baseLine && other.baseLine < row->second->top
                   && row->first->left < other.box.right && other.box.left < row->first->right;
        };
        // For a new group this is empty, so isInRow never reads a row that was not found. The min
        // keeps the offset within the span.
        const auto later = std::span(groups).subspan(std::min(group + 1, groups.size()));
        // If a later group already holds a line from between these rules, joining the earlier
        // group would put this line ahead of it. The row goes on in a new group instead.
        if (std::ranges::any_of(later, [&](const CGroup& other) { return std::ranges::any_of(other, isInRow); }))
            group = rows[*row] = groups.size();
        if (group == groups.size())
            groups.emplace_back();
        groups[group].push_back(std::move(line));
    }
    lines.clear();
    // Each group was given a line when it was made, so front() exists.
    for (CGroup& group : groups) {
        // Cells of several lines stay whole.
        if (std::ranges::all_of(group, [&](const CLayerLine& cell) { return AreInOneRow(group.front(), cell); }))
            for (; group.size() > 1; group.pop_back())
                group.front().TakeGlyphs(group.back());
        std::ranges::move(group, std::back_inserter(lines));
    }
}

} // namespace Kestrel
