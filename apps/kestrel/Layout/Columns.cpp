#include "Layout/Columns.h"

#include "Layout/Median.h"

#include <array>
#include <deque>
#include <functional>
#include <limits>
#include <utility>

namespace Kestrel {

namespace {

using CChainList = std::vector<const CChain*>;

// All lengths are in letter sizes.
constexpr double MinGutterWidth = 1.1;
constexpr double PlainGutterWidth = 2.5; // too wide to be a chance stack of word spaces
constexpr int MinColumnWidth = 17;
constexpr int MinLongColumnWidth = 9;
constexpr int LongColumnRows = 14;
constexpr int MinCellWidth = 5;
// So many flush rows are no chance, however many others make way for a picture.
constexpr int PlainFlushRows = 8;
constexpr int MinSidebarRows = 4;
constexpr int MinSidebarWidth = 7;
constexpr int MinRowsBesideInset = 4;
constexpr int MinInsetLetters = 8;

// A white channel with the flush left edge of a column at `x`.
struct CGutter {
    int x = 0;
    int top = 0;
    int bottom = 0;
    int rows = 0;
};

bool IsRule(const CChain& chain)
{
    return chain.letters.empty();
}

int MiddleRow(const CChain& chain)
{
    return (chain.bodyTop + chain.bodyBottom) / 2;
}

struct CRowSide {
    int distance = 0;  // from the gutter to the nearest text
    int width = 0;     // of the text that follows without a wide gap
    int cellWidth = 0; // of the text up to a gap as wide as a gutter
    int base = 0;
    bool hasCells = false; // more text after a wide gap
};

// How the text of each row on one side of a gutter lies. The chains are sorted by row.
std::vector<CRowSide> MeasureSide(const CChainList& chains, const CGutter& gutter, bool isRight, int letterSize,
                                  double cellGap = MinGutterWidth)
{
    std::vector<CRowSide> rows;
    std::vector<std::pair<int, int>> spans;
    int base = 0;
    const auto closeRow = [&] {
        if (spans.empty())
            return;
        std::ranges::sort(spans);
        auto [start, end] = spans.front();
        int farthest = end;
        int cellEnd = end;
        for (const auto& [near, far] : spans) {
            end = near - end < 4 * letterSize ? std::max(end, far) : end;
            cellEnd = near - cellEnd < cellGap * letterSize ? std::max(cellEnd, far) : cellEnd;
            farthest = std::max(farthest, far);
        }
        rows.push_back({ start, end - start, cellEnd - start, base, end < farthest });
        spans.clear();
    };
    int row = 0;
    for (const CChain* chain : chains) {
        const CRect& box = chain->box;
        if (IsRule(*chain) || MiddleRow(*chain) < gutter.top || MiddleRow(*chain) >= gutter.bottom
            || (box.left >= gutter.x) != isRight)
            continue;
        if (MiddleRow(*chain) > row + letterSize)
            closeRow();
        row = spans.empty() ? MiddleRow(*chain) : row;
        base = spans.empty() ? chain->bodyBottom : base;
        spans.push_back(isRight ? std::pair(box.left - gutter.x, box.right - gutter.x)
                                : std::pair(gutter.x - box.right, gutter.x - box.left));
    }
    closeRow();
    return rows;
}

// The cells of a table keep step with one another, even when the paper is warped and they stand a little higher on one
// side. The lines of two columns do not, or only by chance.
bool AreInStep(std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize)
{
    std::vector<int> shifts;
    const auto addShifts = [&](std::span<const CRowSide> rows, std::span<const CRowSide> others, int sign) {
        for (const CRowSide& row : rows) {
            const auto distance = [&](const CRowSide& other) { return std::abs(other.base - row.base); };
            shifts.push_back(sign * (std::ranges::min(others, {}, distance).base - row.base));
        }
    };
    addShifts(left, right, 1);
    addShifts(right, left, -1);
    const auto countNear = [&](int usual) {
        return std::ranges::count_if(
            shifts, [&](int shift) { return 3 * std::abs(shift - usual) <= letterSize; });
    };
    return std::ranges::any_of(shifts, [&](int usual) { return 3 * countNear(usual) > 2 * std::ssize(shifts); });
}

// The rows of a side that follow one another without a wide gap.
struct CRowGroup {
    int top = 0;
    int rows = 0;
};

std::vector<CRowGroup> GroupRows(std::span<const CRowSide> rows)
{
    std::vector<int> pitches;
    for (size_t row = 1; row < rows.size(); ++row)
        pitches.push_back(rows[row].base - rows[row - 1].base);
    const int usual = Median(pitches);
    std::vector<CRowGroup> groups{ { rows.front().base, 1 } };
    for (size_t row = 1; row < rows.size(); ++row) {
        if (2 * pitches[row - 1] > 3 * usual)
            groups.push_back({ rows[row].base, 0 });
        ++groups.back().rows;
    }
    return groups;
}

// The labels of a sheet begin side by side and at even distances, but some have more lines than their neighbours. The
// rows of a table have all their cells.
bool AreLabels(std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize)
{
    constexpr size_t MinLabels = 3;
    const std::vector<CRowGroup> groups = GroupRows(left);
    const std::vector<CRowGroup> others = GroupRows(right);
    const size_t count = std::min(groups.size(), others.size());
    if (count < MinLabels)
        return false;
    const auto isNear = [&](int row, int other) { return 2 * std::abs(row - other) <= letterSize; };
    bool isRagged = false;
    for (size_t index = 0; index < count; ++index) {
        const int expected = groups[0].top + int(index) * (groups[1].top - groups[0].top);
        if (std::min(groups[index].rows, others[index].rows) < 2 || !isNear(groups[index].top, others[index].top)
            || !isNear(groups[index].top, expected))
            return false;
        isRagged = isRagged || groups[index].rows != others[index].rows;
    }
    return isRagged;
}

// The number of flush rows right of the channel when there is a column of running text on both sides, else 0.
int CountColumnRows(const CChainList& chains, const CGutter& gutter, int letterSize)
{
    const std::vector<CRowSide> right = MeasureSide(chains, gutter, true, letterSize);
    const int flush = int(std::ranges::count_if(right, [&](CRowSide row) { return row.distance < letterSize; }));
    if (flush < 3 || (3 * flush < std::ssize(right) && flush < PlainFlushRows))
        return 0;
    const std::vector<CRowSide> left = MeasureSide(chains, gutter, false, letterSize);
    if (left.size() < 3)
        return 0;
    const int white = std::ranges::min(left, {}, &CRowSide::distance).distance;
    // The figures of a timetable stand close enough together to look like running text. The words of a justified line
    // may lie far apart too, but not as far as the columns.
    const double cellGap = std::max(MinGutterWidth, 0.75 * white / letterSize);
    const auto hasCells = [&](bool isRight) {
        const std::vector<CRowSide> side = MeasureSide(chains, gutter, isRight, letterSize, cellGap);
        return Median(side, &CRowSide::cellWidth) < MinCellWidth * letterSize;
    };
    if (hasCells(false) || hasCells(true))
        return 0;
    // Indented lines and short headings do not interrupt a column.
    const int rows = std::min({ 4 * flush / 3, int(right.size()), int(left.size()) });
    const int width = std::min(Median(left, &CRowSide::width), Median(right, &CRowSide::width));
    const bool isPlain = white >= PlainGutterWidth * letterSize;
    const int minRows = !isPlain ? 7 : width > 3 * MinColumnWidth * letterSize / 2 ? 3 : 5;
    const int minWidth = (rows >= LongColumnRows ? MinLongColumnWidth : MinColumnWidth) * letterSize;
    if ((rows >= minRows && width >= minWidth)
        || (isPlain && width >= MinSidebarWidth * letterSize && AreLabels(left, right, letterSize)))
        return flush;
    const auto isRunningText = [&](std::span<const CRowSide> side) {
        const auto isLong = [&](const CRowSide& row) { return row.width >= MinColumnWidth * letterSize; };
        return std::ranges::count_if(side, isLong) >= MinRowsBesideInset;
    };
    // A sidebar, or the entries of an index, which are as narrow as the cells of a table.
    const bool mayBeNarrow = isRunningText(left) || isRunningText(right) || rows >= LongColumnRows;
    const bool areNarrowColumns = rows >= (isPlain ? MinSidebarRows : minRows) && width >= MinSidebarWidth * letterSize
                                  && mayBeNarrow && !AreInStep(left, right, letterSize);
    return areNarrowColumns ? flush : 0;
}

// The left edges that at least three chains share.
std::vector<int> FindFlushEdges(const CChainList& chains, int letterSize)
{
    std::vector<int> lefts;
    for (const CChain* chain : chains)
        if (!IsRule(*chain))
            lefts.push_back(chain->box.left);
    std::ranges::sort(lefts);
    std::vector<int> edges;
    for (size_t index = 0; index + 2 < lefts.size(); ++index) {
        const bool isNew = edges.empty() || lefts[index] - edges.back() > letterSize / 4;
        if (isNew && lefts[index + 2] - lefts[index] < letterSize)
            edges.push_back(lefts[index]);
    }
    return edges;
}

// The table under two columns is no part of them, even if a gap between its cells carries on the gutter.
void ExcludeTable(CGutter& channel, const CChainList& chains, int letterSize)
{
    const std::vector<CRowSide> rows = MeasureSide(chains, channel, true, letterSize);
    const auto isFlush = [&](const CRowSide& row) { return row.distance < letterSize; };
    const auto belowColumn = std::find_if(rows.rbegin(), rows.rend(), isFlush).base();
    const auto table = std::find_if(belowColumn, rows.end(), std::mem_fn(&CRowSide::hasCells));
    if (table != rows.end())
        channel.bottom = table->base - letterSize;
}

// A line over the whole width leaves the channel free when a space between its words happens to lie there. Such a space
// is narrower than the gutter.
void ExcludeLinesAcross(CGutter& channel, const CChainList& chains, int letterSize)
{
    const std::vector<CRowSide> left = MeasureSide(chains, channel, false, letterSize);
    const std::vector<CRowSide> right = MeasureSide(chains, channel, true, letterSize);
    if (left.size() < 3 || right.size() < 3)
        return;
    const auto isAcross = [&](const CRowSide& start, const CRowSide& end, std::span<const CRowSide> others) {
        const int gutter = std::ranges::min(others, {}, &CRowSide::distance).distance;
        return std::abs(start.base - end.base) <= 5 * letterSize / 4
               && 5 * (start.distance + end.distance) < 4 * gutter;
    };
    if (isAcross(left.front(), right.front(), std::span(left).subspan(1)))
        channel.top = std::max(left.front().base, right.front().base);
    if (isAcross(left.back(), right.back(), std::span(left).first(left.size() - 1)))
        channel.bottom = std::min(left.back().base, right.back().base) - letterSize;
}

// Every white channel that has at least three chains flush with its right side.
std::vector<CGutter> FindChannels(const CChainList& chains, int letterSize)
{
    std::vector<CGutter> channels;
    for (const int x : FindFlushEdges(chains, letterSize)) {
        int top = std::numeric_limits<int>::min();
        int flushChains = 0;
        const auto endAt = [&](int bottom) {
            if (std::exchange(flushChains, 0) >= 3)
                channels.push_back({ x, top, bottom });
        };
        for (const CChain* chain : chains) {
            const bool isSpeck = chain->Count() == 1 && chain->BodyHeight() < 0.8 * letterSize;
            // The frame around a column reaches into the gutter.
            const int reach = 4 * letterSize;
            if (IsRule(*chain) && (chain->box.left > x - reach || chain->box.right < x + reach))
                continue;
            if (chain->box.left >= x) {
                flushChains += chain->box.left < x + letterSize;
            } else if (chain->box.right > x - MinGutterWidth * letterSize && !isSpeck) {
                endAt(chain->box.top);
                top = chain->box.bottom;
            }
        }
        endAt(std::numeric_limits<int>::max());
    }
    for (CGutter& channel : channels) {
        ExcludeTable(channel, chains, letterSize);
        ExcludeLinesAcross(channel, chains, letterSize);
    }
    return channels;
}

std::vector<CGutter> FindGutters(const CChainList& chains, int letterSize)
{
    std::vector<CGutter> gutters = FindChannels(chains, letterSize);
    for (CGutter& gutter : gutters)
        gutter.rows = CountColumnRows(chains, gutter, letterSize);
    std::erase_if(gutters, [](const CGutter& gutter) { return gutter.rows == 0; });
    return gutters;
}

// Whether each chain lies left of running text that makes way for it, and is out of step with the rows of that text:
// the caption of a small picture, or a note in the margin. The labels of a list stand on the rows of their items.
std::vector<bool> FindInsetsOnTheLeft(const CChainList& chains, int letterSize)
{
    std::vector<bool> isInset(chains.size());
    for (const CGutter& channel : FindChannels(chains, letterSize)) {
        const std::vector<CRowSide> text = MeasureSide(chains, channel, true, letterSize);
        const auto flush = std::ranges::count_if(
            text, [&](CRowSide row) { return row.distance < letterSize && row.width >= MinColumnWidth * letterSize; });
        if (flush < MinRowsBesideInset || 3 * flush < 2 * std::ssize(text)
            || 2 * std::ssize(MeasureSide(chains, channel, false, letterSize)) > flush)
            continue;
        const auto isWithin = [&](const CChain* chain) {
            return MiddleRow(*chain) >= channel.top && MiddleRow(*chain) < channel.bottom;
        };
        const auto isInStep = [&](const CChain* chain) {
            return std::ranges::any_of(
                chains,
                [&](const CChain* other) {
                    return other->box.left >= channel.x
                           && 4 * std::abs(other->bodyBottom - chain->bodyBottom) < letterSize;
                });
        };
        const auto isBeside = [&](const CChain* chain) { return isWithin(chain) && chain->box.left < channel.x; };
        int letters = 0;
        int lettersInStep = 0;
        for (const CChain* chain : chains) {
            letters += isBeside(chain) ? chain->Count() : 0;
            lettersInStep += isBeside(chain) && isInStep(chain) ? chain->Count() : 0;
        }
        if (letters - lettersInStep >= MinInsetLetters && 3 * lettersInStep <= 2 * letters)
            for (size_t index = 0; index < chains.size(); ++index)
                isInset[index] = isInset[index] || isBeside(chains[index]);
    }
    return isInset;
}

// A column, and after it what is set into its sides.
void AddColumn(const CChainList& chains, int letterSize, std::vector<CBlobList>& columns)
{
    std::deque<CChain> reflections;
    CChainList mirrored;
    for (const CChain* chain : chains)
        mirrored.push_back(&reflections.emplace_back(Mirrored(*chain)));
    const std::vector<bool> isOnLeft = FindInsetsOnTheLeft(chains, letterSize);
    const std::vector<bool> isOnRight = FindInsetsOnTheLeft(mirrored, letterSize);

    enum Part { Column, LeftInsets, RightInsets };
    std::array<CBlobList, 3> parts;
    for (size_t index = 0; index < chains.size(); ++index) {
        CBlobList& letters = parts[isOnLeft[index] ? LeftInsets : isOnRight[index] ? RightInsets : Column];
        letters.insert(letters.end(), chains[index]->letters.begin(), chains[index]->letters.end());
    }
    for (CBlobList& letters : parts)
        if (!letters.empty())
            columns.push_back(std::move(letters));
}

// Whether they part the same two columns: where both run, there is a picture between them and no third column.
bool AreOneChannel(const CGutter& first, const CGutter& second, const CChainList& chains)
{
    const int top = std::max(first.top, second.top);
    const int bottom = std::min(first.bottom, second.bottom);
    const auto [left, right] = std::minmax(first.x, second.x);
    int between = 0;
    int beside = 0;
    for (const CChain* chain : chains)
        if (MiddleRow(*chain) >= top && MiddleRow(*chain) < bottom)
            (chain->box.left >= left && chain->box.left < right ? between : beside) += chain->Count();
    return top <= bottom && 6 * between <= beside;
}

// The longest gutter, with those that carry it on upwards and downwards where the columns flow around a picture.
std::deque<CGutter> FollowLongestGutter(std::span<const CGutter> gutters, const CChainList& chains)
{
    std::deque<CGutter> course{ std::ranges::max(gutters, {}, &CGutter::rows) };
    for (size_t length = 0; length != course.size();) {
        length = course.size();
        for (const CGutter& gutter : gutters) {
            if (gutter.top < course.front().top && AreOneChannel(gutter, course.front(), chains))
                course.push_front({ gutter.x, gutter.top, course.front().top });
            if (gutter.bottom > course.back().bottom && AreOneChannel(gutter, course.back(), chains))
                course.push_back({ gutter.x, course.back().bottom, gutter.bottom });
        }
    }
    return course;
}

// A running head or foot whose words happen to leave the gutter free still belongs to no column.
void ExcludeRunningHeadAndFoot(CGutter& first, CGutter& last, const CChainList& chains, int letterSize)
{
    std::vector<int> rows;
    for (const CChain* chain : chains)
        if (!IsRule(*chain) && (rows.empty() || MiddleRow(*chain) > rows.back() + letterSize))
            rows.push_back(MiddleRow(*chain));
    const auto isSetOff = [&](size_t row) { return rows.size() > 2 && rows[row + 1] - rows[row] > 4 * letterSize; };
    if (first.top < rows.front() && isSetOff(0))
        first.top = rows.front() + 2 * letterSize;
    if (last.bottom > rows.back() && isSetOff(rows.size() - 2))
        last.bottom = rows.back() - 2 * letterSize;
}

// Notes in smaller print, set off at the foot of the page, follow both columns even if they are as narrow as one.
void ExcludeNotes(CGutter& last, const CChainList& chains, int letterSize)
{
    std::array<CChainList, 2> sides;
    for (const CChain* chain : chains)
        if (!IsRule(*chain) && chain->Count() > 1 && MiddleRow(*chain) >= last.top && MiddleRow(*chain) < last.bottom)
            sides[chain->box.left < last.x ? 0 : 1].push_back(chain);
    if (sides[0].empty() || sides[1].empty())
        return;
    const auto [shorter, longer] =
        std::ranges::minmax(sides, {}, [](const CChainList& side) { return MiddleRow(*side.back()); });
    const int end = MiddleRow(*shorter.back());
    for (auto notes = longer.begin() + 1; notes != longer.end(); ++notes) {
        const int row = MiddleRow(**notes);
        if (row > end && row - MiddleRow(**std::prev(notes)) > 3 * letterSize
            && 10 * Median(std::span(notes, longer.end()), &CChain::BodyHeight)
                   < 9 * Median(std::span(longer.begin(), notes), &CChain::BodyHeight)) {
            last.bottom = row - letterSize;
            return;
        }
    }
}

void Divide(const CChainList& chains, int letterSize, std::vector<CBlobList>& columns)
{
    if (chains.empty())
        return;
    const std::vector<CGutter> gutters = FindGutters(chains, letterSize);
    if (gutters.empty())
        return AddColumn(chains, letterSize, columns);
    std::deque<CGutter> course = FollowLongestGutter(gutters, chains);
    ExcludeRunningHeadAndFoot(course.front(), course.back(), chains, letterSize);
    ExcludeNotes(course.back(), chains, letterSize);
    enum Part { Above, Left, Right, Below };
    std::array<CChainList, 4> parts;
    for (const CChain* chain : chains) {
        const int row = MiddleRow(*chain);
        const auto gutter = std::ranges::upper_bound(course, row, {}, &CGutter::bottom);
        if (row < course.front().top || gutter == course.end())
            parts[row < course.front().top ? Above : Below].push_back(chain);
        else
            parts[chain->box.left < gutter->x ? Left : Right].push_back(chain);
    }
    for (const CChainList& part : parts)
        Divide(part, letterSize, columns);
}

} // namespace

std::vector<CBlobList> DivideIntoColumns(std::span<const CChain> chains, int letterSize)
{
    CChainList byRow;
    for (const CChain& chain : chains)
        byRow.push_back(&chain);
    std::ranges::stable_sort(byRow, {}, [](const CChain* chain) { return MiddleRow(*chain); });
    std::vector<CBlobList> columns;
    Divide(byRow, letterSize, columns);
    return columns;
}

} // namespace Kestrel
