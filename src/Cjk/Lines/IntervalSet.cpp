/*
 * Merges each new interval with those it overlaps or directly follows, so the stored ones stay
 * disjoint and one lookup is enough.
 */
#include "Cjk/Lines/IntervalSet.h"

#include <algorithm>

namespace Kestrel {

void CIntervalSet::Insert(int first, int last)
{
    // Adding 10 to 12 to 5 to 9 leaves 5 to 12.
    auto next = intervals_.upper_bound(last);
    while (next != intervals_.begin() && std::prev(next)->second + 1 >= first) {
        first = std::min(first, std::prev(next)->first);
        last = std::max(last, std::prev(next)->second);
        intervals_.erase(std::prev(next));
    }
    intervals_.emplace_hint(next, first, last);
}

bool CIntervalSet::Intersects(int first, int last) const
{
    const auto next = intervals_.upper_bound(last);
    return next != intervals_.begin() && std::prev(next)->second >= first;
}

} // namespace Kestrel
