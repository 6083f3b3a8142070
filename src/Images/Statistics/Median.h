// The middle one of three values, by which profiles are smoothed.
#pragma once

#include <algorithm>

namespace Kestrel {

constexpr int Median(int a, int b, int c)
{
    return std::max(std::min(a, b), std::min(std::max(a, b), c));
}

} // namespace Kestrel
