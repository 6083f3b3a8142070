#include "Layout/Lines/RowSlopes.h"

#include "Layout/Median.h"

#include <cmath>

namespace Kestrel {

namespace {

// From the first cell of the row to the last; none if there is only one.
std::optional<double> MeasureSlope(const CChain& row)
{
    const std::vector<CChain> cells = LinkLetters(row.letters, CellGap);
    const CChain& first = cells.front();
    const CChain& last = cells.back();
    // An accent or a quotation mark makes a chain of its own over its word.
    if (last.box.left <= first.box.right)
        return std::nullopt;
    const auto level = [](const CChain& cell) {
        return Median(
            cell.letters, [](const CBlob* letter) { return letter->scanBox.bottom; });
    };
    const auto middle = [](const CChain& cell) { return Median(cell.letters, &CBlob::ScanMiddle); };
    return (level(last) - level(first)) / (middle(last) - middle(first));
}

} // namespace

CRowSlopes::CRowSlopes(std::span<const CChain> rows)
{
    constexpr size_t MinRows = 6;
    constexpr double LeastChange = 0.004;
    std::vector<CRowSlope> slopes;
    for (const CChain& row : rows)
        if (const std::optional<double> slope = MeasureSlope(row))
            slopes.push_back({ row.bodyBottom, *slope });
    if (slopes.size() < MinRows)
        return;
    std::ranges::stable_sort(slopes, {}, &CRowSlope::row);
    upper_ = FindMiddle(std::span(slopes).first(slopes.size() / 2));
    lower_ = FindMiddle(std::span(slopes).subspan(slopes.size() / 2));
    // The lines of two lists side by side stand on no common rows.
    const auto strays = std::ranges::count_if(
        slopes, [&](CRowSlope slope) { return std::abs(slope.slope - At(slope.row)) > LeastChange; });
    hasChange_ = std::abs(lower_.slope - upper_.slope) > LeastChange && 4 * strays <= std::ssize(slopes);
}

std::optional<double> CRowSlopes::Of(const CChain& row) const
{
    return hasChange_ && MeasureSlope(row) ? std::optional(At(row.bodyBottom)) : std::nullopt;
}

CRowSlopes::CRowSlope CRowSlopes::FindMiddle(std::span<const CRowSlope> slopes)
{
    return { Median(slopes, &CRowSlope::row), Median(slopes, &CRowSlope::slope) };
}

double CRowSlopes::At(int row) const
{
    return std::lerp(upper_.slope, lower_.slope, double(row - upper_.row) / std::max(lower_.row - upper_.row, 1));
}

} // namespace Kestrel
