#include "Layout/Columns/RowSides.h"

#include <utility>

namespace Kestrel {

bool IsRule(const CChain& chain)
{
    return chain.letters.empty();
}

int MiddleRow(const CChain& chain)
{
    return (chain.bodyTop + chain.bodyBottom) / 2;
}

std::vector<CRowSide> MeasureSide(const CChainList& chains, const CGutter& gutter, bool isRight, int letterSize,
                                  double cellGap)
{
    std::vector<CRowSide> rows;
    std::vector<std::pair<int, int>> spans;
    int base = 0;
    int widest = 0;
    CBlobList letters;
    const auto closeRow = [&] {
        if (spans.empty())
            return;
        std::ranges::sort(spans);
        auto [start, end] = spans.front();
        int cellEnd = end;
        int entryEnd = end;
        int wideGaps = 0;
        for (const auto& [near, far] : spans) {
            wideGaps += near - entryEnd >= 4 * letterSize;
            entryEnd = std::max(entryEnd, far);
            end = near - end < 4 * letterSize ? std::max(end, far) : end;
            cellEnd = near - cellEnd < cellGap * letterSize ? std::max(cellEnd, far) : cellEnd;
        }
        rows.push_back({ start, end - start, cellEnd - start, (wideGaps == 1 ? entryEnd : end) - start, base,
                         AreFigures(std::exchange(letters, {})) });
        spans.clear();
    };
    int row = 0;
    // A page of noise has thousands of short gutters, so only the chains beside this one are looked at.
    const auto rowOf = [](const CChain* chain) { return MiddleRow(*chain); };
    const auto first = std::ranges::lower_bound(chains, gutter.top, {}, rowOf);
    const auto last = std::ranges::lower_bound(first, chains.end(), gutter.bottom, {}, rowOf);
    for (const CChain* chain : std::ranges::subrange(first, last)) {
        const CRect& box = chain->box;
        if (IsRule(*chain) || (box.left >= gutter.x) != isRight)
            continue;
        if (MiddleRow(*chain) > row + letterSize)
            closeRow();
        row = spans.empty() ? MiddleRow(*chain) : row;
        letters.insert(letters.end(), chain->letters.begin(), chain->letters.end());
        // The marks over a word are a chain of their own.
        if (spans.empty() || box.Width() > widest) {
            base = chain->bodyBottom;
            widest = box.Width();
        }
        spans.push_back(isRight ? std::pair(box.left - gutter.x, box.right - gutter.x)
                                : std::pair(gutter.x - box.right, gutter.x - box.left));
    }
    closeRow();
    return rows;
}

bool AreInStep(std::span<const CRowSide> left, std::span<const CRowSide> right, int letterSize)
{
    constexpr double MaxStray = 0.4; // more would let half the lines of any two texts pass
    std::vector<int> shifts;
    const auto addShifts = [&](std::span<const CRowSide> rows, std::span<const CRowSide> others, int sign) {
        for (const CRowSide& row : rows) {
            if (row.base < others.front().base - letterSize || row.base > others.back().base + letterSize)
                continue; // nothing stands beside it
            const auto distance = [&](const CRowSide& other) { return std::abs(other.base - row.base); };
            shifts.push_back(sign * (std::ranges::min(others, {}, distance).base - row.base));
        }
    };
    addShifts(left, right, 1);
    addShifts(right, left, -1);
    const auto countNear = [&](int usual) {
        return std::ranges::count_if(
            shifts, [&](int shift) { return std::abs(shift - usual) <= MaxStray * letterSize; });
    };
    return std::ranges::any_of(shifts, [&](int usual) { return 3 * countNear(usual) > 2 * std::ssize(shifts); });
}

} // namespace Kestrel
