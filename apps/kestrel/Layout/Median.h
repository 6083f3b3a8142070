// The statistics that the layout analysis trusts: a scan is full of outliers.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

namespace Kestrel {

// The measure of the items that comes after so many others, in ascending order.
template <class Items, class Measure = std::identity>
auto NthSmallest(const Items& items, std::ptrdiff_t rank, Measure measure = {})
{
    std::vector<std::remove_cvref_t<decltype(std::invoke(measure, *std::begin(items)))>> values;
    values.reserve(std::size(items));
    for (const auto& item : items)
        values.push_back(std::invoke(measure, item));
    const auto chosen = values.begin() + rank;
    std::nth_element(values.begin(), chosen, values.end());
    return *chosen;
}

// The upper median of a measure of the items; there must be at least one.
template <class Items, class Measure = std::identity>
auto Median(const Items& items, Measure measure = {})
{
    return NthSmallest(items, std::ssize(items) / 2, measure);
}

} // namespace Kestrel
