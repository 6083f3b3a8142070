/*
 * Measures the text on either side of a gutter row by row, and compares the baselines of two
 * sides. Chains between the top and bottom of the gutter are gathered into rows, and each row is
 * reduced to distances counted outwards from the gutter, so that left and right sides can be
 * treated alike.
 */
#include "Layout/Columns/RowSides.h"

#include <utility>

namespace Kestrel {

namespace {

// The chains stand on one side of the gutter.
CRowSide MeasureRow(const CChainList& row, int gutter, int letterSize, double cellGap)
{
    const double wideGap = 4 * letterSize;
    CBlobList letters;
    std::vector<std::pair<int, int>> spans; // from the gutter
    for (const CChain* chain : row) {
        letters.insert(letters.end(), chain->letters.begin(), chain->letters.end());
        spans.push_back(chain->box.left >= gutter ? std::pair(chain->box.left - gutter, chain->box.right - gutter)
                                                  : std::pair(gutter - chain->box.right, gutter - chain->box.left));
    }
    // Nearest to the gutter first, so each gap is measured from what has been passed so far.
    std::ranges::sort(spans);
    const int start = spans.front().first;
    // At letter size 10, spans 5 to 105 and 150 to 170 leave a gap of 45, over the limit of 40:
    // the width is 100, the entry width 165. With a second such gap the entry width would be 100
    // again.
    int end = spans.front().second, cellEnd = end, entryEnd = end, wideGaps = 0;
    for (const auto& [near, far] : spans) {
        wideGaps += near - entryEnd >= wideGap;
        entryEnd = std::max(entryEnd, far);
        end = near - end < wideGap ? std::max(end, far) : end;
        cellEnd = near - cellEnd < cellGap * letterSize ? std::max(cellEnd, far) : cellEnd;
    }
    // The marks over a word are a chain of their own.
    const CChain* widest = std::ranges::max(row, {}, [](const CChain* chain) { return chain->box.Width(); });
    return { .distance = start,
             .width = end - start,
             .cellWidth = cellEnd - start,
             .entryWidth = (wideGaps == 1 ? entryEnd : end) - start,
             .base = widest->bodyBottom,
             .hasFigures = AreFigures(letters) };
}

} // namespace

bool IsRule(const CChain& chain)
{
    return chain.letters.empty();
}

int MiddleRow(const CChain& chain)
{
    return (chain.bodyTop + chain.bodyBottom) / 2;
}

std::vector<CRowSide> MeasureSide(const CChainList& chains, const CChannel& gutter, bool isRight, int letterSize,
                                  double cellGap)
{
    // A page of noise has thousands of short gutters, so only the chains beside this one are looked at.
    const auto rowOf = [](const CChain* chain) { return MiddleRow(*chain); };
    // The binary search needs chains sorted by middle row. A chain level with the top is included,
    // one level with the bottom is not.
    const auto first = std::ranges::lower_bound(chains, gutter.top, {}, rowOf);
    const auto last = std::ranges::lower_bound(first, chains.end(), gutter.bottom, {}, rowOf);
    std::vector<CRowSide> rows;
    CChainList row;
    for (const CChain* chain : std::ranges::subrange(first, last)) {
        if (IsRule(*chain) || (chain->box.left >= gutter.x) != isRight)
            continue;
        // Compared with the first chain of the row, not the last, so that a slanting row cannot
        // grow without end. At letter size 10, middles of 100 and 108 share a row, and 111 begins
        // the next.
        if (!row.empty() && MiddleRow(*chain) > MiddleRow(*row.front()) + letterSize) {
            rows.push_back(MeasureRow(row, gutter.x, letterSize, cellGap));
            row.clear();
        }
        row.push_back(chain);
    }
    if (!row.empty())
        rows.push_back(MeasureRow(row, gutter.x, letterSize, cellGap));
    return rows;
}

// Both sides need at least one row, as the first and last of each are read.
bool AreInStep(std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize)
{
    constexpr double MaxStray = 0.4; // more would let half the lines of any two texts pass
    std::vector<int> shifts;
    const auto addShifts = [&](std::span<const CRowSide> rows, std::span<const CRowSide> others, int sign) {
        for (const CRowSide& row : rows) {
            if (row.base < others.front().base - letterSize || row.base > others.back().base + letterSize)
                continue; // nothing stands beside it
            const auto distance = [&](const CRowSide& other) { return std::abs(other.base - row.base); };
            // The sign makes each shift run from left to right: bases 100 and 103 give 3 from
            // either side.
            shifts.push_back(sign * (std::ranges::min(others, {}, distance).base - row.base));
        }
    };
    addShifts(left, right, 1);
    addShifts(right, left, -1);
    const auto countNear = [&](int usual) {
        return std::ranges::count_if(
            shifts, [&](int shift) { return std::abs(shift - usual) <= MaxStray * letterSize; });
    };
    // Any shift may be the usual one, so sides that are evenly displaced pass too. More than two
    // thirds must lie near it: 7 of 9, not 6.
    return std::ranges::any_of(shifts, [&](int usual) { return 3 * countNear(usual) > 2 * std::ssize(shifts); });
}

} // namespace Kestrel
