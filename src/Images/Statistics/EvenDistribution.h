// Splits a length into nearly equal integer parts: the base of all scaling.
#pragma once

#include <span>
#include <vector>

namespace Kestrel {

// The parts + 1 boundaries from 0 to `total`: boundary i is (i * total + phase) / parts.
std::vector<int> DistributeEvenly(int total, int parts, int phase);
// The same into a table of parts + 1 entries.
void DistributeEvenly(int total, std::span<int> boundaries, int phase);

// Every boundary rounded to the nearest.
inline std::vector<int> DistributeEvenly(int total, int parts)
{
    return DistributeEvenly(total, parts, parts / 2);
}

} // namespace Kestrel
