#include "Layout/Columns/RowSides.h"

#include "Layout/Median.h"

#include <functional>
#include <limits>
#include <utility>

namespace Kestrel {

namespace {

struct CTableColumn {
    int left = 0;
    int right = 0;

    int Width() const { return right - left; }
};

// What stands between the white channels that few chains cross.
std::vector<CTableColumn> FindTableColumns(const CChainList& chains, int letterSize)
{
    const int gap = int(MinGutterWidth * letterSize);
    std::vector<std::pair<int, int>> steps; // the places where one more chain begins or one has ended
    for (const CChain* chain : chains) {
        steps.emplace_back(chain->box.left, 1);
        steps.emplace_back(chain->box.right + gap, -1);
    }
    std::ranges::sort(steps);
    const int few = int(chains.size()) / 48;
    std::vector<CTableColumn> columns;
    int crossing = 0;
    for (const auto& [place, step] : steps) {
        const int before = std::exchange(crossing, crossing + step);
        if (before <= few && crossing > few)
            columns.push_back({ place, place });
        else if (before > few && crossing <= few)
            columns.back().right = place - gap;
    }
    return columns;
}

// From the first to the last column of the table that the gap before a column is a part of. What stands farther apart
// than the two beside the gap, such as a menu beside the table, is none of its columns.
CTableColumn FindTable(std::span<const CTableColumn> columns, size_t next)
{
    const int white = columns[next].left - columns[next - 1].right;
    const auto isNearNext = [&](size_t column) {
        return 2 * (columns[column + 1].left - columns[column].right) <= 3 * white;
    };
    size_t first = next - 1;
    while (first > 0 && isNearNext(first - 1))
        --first;
    size_t last = next;
    while (last + 1 < columns.size() && isNearNext(last))
        ++last;
    return { columns[first].left, columns[last].right };
}

// An index, or a list that is set in columns. These are as wide as one another, while those of a table fit their cells.
bool AreColumnsOfList(std::span<const CTableColumn> columns, int letterSize)
{
    constexpr int MinWidth = 7; // the figures of a table may stand as evenly
    // Without its bullets, and without the ends of a few long lines.
    std::vector<CTableColumn> lists(columns.begin(), columns.end());
    std::erase_if(lists, [&](const CTableColumn& column) { return column.Width() < 2 * letterSize; });
    if (lists.size() < 2)
        return false;
    const int pitch = lists[1].left - lists[0].left;
    const auto isPitch = [&](const CTableColumn& list, const CTableColumn& next) {
        return std::abs(next.left - list.left - pitch) <= letterSize;
    };
    const auto [narrowest, widest] = std::ranges::minmax(lists, {}, &CTableColumn::Width);
    return narrowest.Width() >= MinWidth * letterSize
           && (lists.size() > 2 || 4 * narrowest.Width() > 3 * widest.Width())
           && std::ranges::adjacent_find(lists, std::not_fn(isPitch)) == lists.end();
}

// Whether the lines end where no further word would have fitted, or are too long for a cell.
bool AreLinesOfText(std::span<const CRowSide> rows, bool isRight, int letterSize)
{
    constexpr int WordWidth = 5;
    const auto getEnd = [&](const CRowSide& row) { return isRight ? -row.distance - row.width : row.distance; };
    const int room = Median(rows, getEnd) - getEnd(std::ranges::min(rows, {}, getEnd));
    const int least = (room <= WordWidth * letterSize ? MinWidthOfFullLine : MinWidthOfRaggedLine) * letterSize;
    // The words of many a justified line lie as far apart as cells.
    return 3 * std::ranges::count_if(rows, [&](const CRowSide& row) { return row.cellWidth >= least; })
           >= std::ssize(rows);
}

// Whether one side has little but figures, or is too narrow for a text, and belongs to the lines of the other.
bool AreFiguresOf(std::span<const CRowSide> lines, std::span<const CRowSide> figures, int letterSize)
{
    constexpr int LeastTextWidth = 7;
    const auto isOnLine = [&](const CRowSide& figure) {
        return std::ranges::any_of(
            lines, [&](const CRowSide& line) { return std::abs(line.base - figure.base) <= MaxSlip * letterSize; });
    };
    return (Median(figures, &CRowSide::width) < LeastTextWidth * letterSize
            || 2 * std::ranges::count_if(figures, &CRowSide::hasFigures) > std::ssize(figures))
           && 5 * std::ranges::count_if(figures, isOnLine) >= 4 * std::ssize(figures);
}

// Whether the left side has dates or labels, each on the line where its entry begins, and the entries go on below them.
// The lines of two texts are hardly ever as level.
bool AreLabelsOfEntries(std::span<const CRowSide> labels, std::span<const CRowSide> entries, int letterSize)
{
    constexpr int MinLabels = 3;
    constexpr int MaxWord = 7;
    constexpr int LinePitch = 4;
    const auto getEnd = [](const CRowSide& row) { return row.distance + row.width; };
    const int end = getEnd(std::ranges::max(entries, {}, getEnd)) - MaxWord * letterSize;
    int level = 0;
    int longEntries = 0;
    auto last = entries.end();
    for (const CRowSide& label : labels) {
        const auto entry = std::ranges::find_if(
            entries, [&](const CRowSide& row) { return 5 * std::abs(row.base - label.base) <= letterSize; });
        if (entry == entries.end())
            continue;
        if (last != entries.end()) {
            longEntries += entry > last + 1;
            // A note of several lines in the margin of a text.
            if (entry == last + 1 && entry->base - last->base < LinePitch * letterSize && getEnd(*last) > end)
                return false;
        }
        last = entry;
        ++level;
    }
    return level >= MinLabels && 4 * level >= 3 * std::ssize(labels) && 3 * longEntries >= level;
}

// The first and the last base line of a cell.
using CCellRows = std::pair<int, int>;

// Quotes and commas may stand as rows of their own.
int MeasureClosePitch(std::span<const CRowSide> rows, int letterSize)
{
    std::vector<int> pitches{ std::numeric_limits<int>::max() };
    for (size_t row = 1; row < rows.size(); ++row)
        if (const int pitch = rows[row].base - rows[row - 1].base; pitch > letterSize)
            pitches.push_back(pitch);
    const auto close = pitches.begin() + std::ssize(pitches) / 8;
    std::ranges::nth_element(pitches, close);
    return *close;
}

// There is a little more white between two cells than between the lines of one.
std::vector<CCellRows> FindCellRows(std::span<const CRowSide> rows, int linePitch)
{
    std::vector<CCellRows> cells;
    for (const CRowSide& row : rows) {
        if (cells.empty() || row.base - cells.back().second > 1.14 * linePitch)
            cells.emplace_back(row.base, row.base);
        cells.back().second = row.base;
    }
    return cells;
}

enum class CellSteps {
    None,
    Even,
    Uneven // The cells of a row differ in height, and those of the next begin side by side all the same.
};

CellSteps CompareCells(std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize)
{
    constexpr int MinCells = 4;
    constexpr int MinUneven = 2;
    if (left.empty() || right.empty())
        return CellSteps::None;
    const int linePitch = std::min(MeasureClosePitch(left, letterSize), MeasureClosePitch(right, letterSize));
    std::vector<CCellRows> cells = FindCellRows(left, linePitch);
    std::vector<CCellRows> others = FindCellRows(right, linePitch);
    if (cells.size() > others.size())
        std::swap(cells, others);
    int inStep = 0;
    int uneven = 0;
    for (const auto& [first, last] : cells) {
        const auto isInStep = [&](const CCellRows& other) {
            return 3 * std::abs(other.first - first) <= letterSize
                   || 3 * std::abs(other.first + other.second - first - last) <= 2 * letterSize;
        };
        if (const auto other = std::ranges::find_if(others, isInStep); other != others.end()) {
            ++inStep;
            uneven += std::abs(other->second - other->first - last + first) > letterSize;
        }
    }
    if (std::ssize(cells) < MinCells || 5 * inStep < 4 * std::ssize(cells))
        return CellSteps::None;
    // The lines of text on a bent page may pass for cells, but hardly any has two of them.
    const bool areTexts = 2 * others.size() <= std::max(left.size(), right.size());
    const bool areAsMany = 3 * others.size() <= 4 * cells.size();
    return areTexts && areAsMany && uneven >= MinUneven && 4 * uneven >= inStep ? CellSteps::Uneven : CellSteps::Even;
}

} // namespace

bool RunsThroughTable(const CChainList& chains, const CChannel& channel, int letterSize)
{
    constexpr size_t MinRowsOfList = 14; // fewer even columns may be those of a table
    CChainList table = chains;
    std::erase_if(table, [&](const CChain* chain) {
        return IsRule(*chain) || MiddleRow(*chain) < channel.top || MiddleRow(*chain) >= channel.bottom;
    });
    const std::vector<CTableColumn> columns = FindTableColumns(table, letterSize);
    const auto after =
        std::ranges::find_if(columns, [&](const CTableColumn& column) { return column.right > channel.x; });
    if (after == columns.begin() || after == columns.end())
        return false;
    const auto before = std::prev(after);
    const CTableColumn place = FindTable(columns, after - columns.begin());
    std::erase_if(
        table, [&](const CChain* chain) { return chain->box.right <= place.left || chain->box.left >= place.right; });

    // The words of a justified line may lie far apart, but not as far as the columns.
    const double cellGap = std::clamp(0.75 * (after->left - before->right) / letterSize, MinGutterWidth, 3.0);
    const std::vector<CRowSide> left = MeasureSide(table, channel, false, letterSize, cellGap);
    const std::vector<CRowSide> right = MeasureSide(table, channel, true, letterSize, cellGap);
    if (left.empty() || right.empty())
        return false;
    // The order matters, since each rule would be wrong about what those above it have settled. First comes what no
    // columns show: cells that differ in height, and yet begin side by side again and again.
    const CellSteps steps = CompareCells(left, right, letterSize);
    if (steps == CellSteps::Uneven)
        return true;
    // The rows of a list that is set in columns are as level as those of a table.
    if (std::min(left.size(), right.size()) >= MinRowsOfList && AreColumnsOfList(columns, letterSize))
        return false;
    if (steps == CellSteps::Even || AreFiguresOf(left, right, letterSize) || AreFiguresOf(right, left, letterSize))
        return true;
    // The lines of two texts may be level, as they have one pitch.
    const bool areTexts = AreLinesOfText(left, false, letterSize) && AreLinesOfText(right, true, letterSize);
    return !areTexts && (AreInStep(left, right, letterSize) || AreLabelsOfEntries(left, right, letterSize));
}

} // namespace Kestrel
