// The two gap widths that tell letter gaps from word spaces.
#pragma once

namespace Kestrel {

struct CSpaceThresholds {
    int upper = 0; // a wider gap is a space
    int lower = 0; // a narrower one never is

    bool operator==(const CSpaceThresholds&) const = default;
};

} // namespace Kestrel
