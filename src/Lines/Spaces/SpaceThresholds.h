// The two gap widths that tell letter gaps from word spaces.
#pragma once

#include <limits>

namespace Kestrel {

struct CSpaceThresholds {
    // The upper threshold where no gap is surely a space.
    static constexpr int NoSpace = std::numeric_limits<int>::max();

    int upper = 0; // a wider gap is a space
    int lower = 0; // a narrower one is none, unless it stands out among its neighbours

    bool operator==(const CSpaceThresholds&) const = default;
};

} // namespace Kestrel
