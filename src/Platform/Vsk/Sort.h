// Sorting by a rule that need not be transitive, which the standard sorts do not allow.
#pragma once

#include <iterator>
#include <utility>

namespace Vsk {

// A stable insertion sort for short lists: an item moves ahead for as long as it goes before its predecessor.
template <class Range, class Rule>
void SortByRule(Range&& items, Rule goesBefore)
{
    const auto first = std::begin(items);
    for (auto next = first; next != std::end(items); ++next) {
        for (auto item = next; item != first && goesBefore(*item, *std::prev(item)); --item)
            std::iter_swap(item, std::prev(item));
    }
}

} // namespace Vsk
