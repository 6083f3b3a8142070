// The statistic that the layout analysis trusts: a scan is full of outliers.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

namespace Kestrel {

// The upper median of a measure of the items; there must be at least one.
template <class Items, class Measure = std::identity>
auto Median(const Items& items, Measure measure = {})
{
    std::vector<std::remove_cvref_t<decltype(std::invoke(measure, *std::begin(items)))>> values;
    values.reserve(std::size(items));
    for (const auto& item : items)
        values.push_back(std::invoke(measure, item));
    const auto middle = values.begin() + std::ssize(values) / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

} // namespace Kestrel
