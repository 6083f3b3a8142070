// Names one trained pattern of a store.
#pragma once

#include "Graphemes/Graphemes.h"

#include <compare>

namespace Kestrel {

struct CPatId {
    static constexpr int NoNumber = -1;
    static constexpr int MaxKind = 8;

    GridId grid = NoGrid;
    // Among the patterns of the grapheme and kind.
    std::int16_t number = NoNumber;
    // The drawing manner.
    std::int16_t kind = 0;

    // The null id.
    constexpr CPatId() = default;
    // Without a number it stands for every pattern of the grapheme.
    constexpr explicit CPatId(GridId grapheme, int patternNumber = NoNumber, int patternKind = 0)
        : grid(grapheme), number(static_cast<std::int16_t>(patternNumber)), kind(static_cast<std::int16_t>(patternKind))
    {
    }

    constexpr bool IsNull() const { return *this == CPatId(); }
    constexpr bool IsWholeGrapheme() const { return number == NoNumber && kind == 0; }
    bool IsValid() const
    {
        return IsNull() || (IsValidGrid(grid) && number >= NoNumber && kind >= 0 && kind <= MaxKind);
    }

    constexpr auto operator<=>(const CPatId&) const = default;
};

} // namespace Kestrel
