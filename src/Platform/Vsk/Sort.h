// What the standard algorithms lack for sorted lists.
#pragma once

#include <algorithm>
#include <iterator>
#include <span>
#include <utility>

namespace Vsk {

// A stable insertion sort for short lists, by a rule that need not be transitive, which the standard sorts do not
// allow: an item moves ahead for as long as it goes before its predecessor.
template <class Range, class Rule>
void SortByRule(Range&& items, Rule goesBefore)
{
    const auto first = std::begin(items);
    for (auto next = first; next != std::end(items); ++next)
        for (auto item = next; item != first && goesBefore(*item, *std::prev(item)); --item)
            std::iter_swap(item, std::prev(item));
}

// The items of a sorted array that have the key. Clang 14 cannot compile std::ranges::equal_range.
template <class Items, class Key, class GetKey>
auto FindEqual(const Items& items, const Key& key, GetKey getKey)
{
    return std::span(std::ranges::lower_bound(items, key, {}, getKey),
                     std::ranges::upper_bound(items, key, {}, getKey));
}

} // namespace Vsk
