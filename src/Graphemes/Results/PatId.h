// The names of trained patterns: each classifier reports the pattern that won, and difference patterns are filed under
// the two patterns that they tell apart.
#pragma once

#include "Graphemes/Graphemes.h"

#include <compare>
#include <tuple>

namespace Vsk {
class CArchive;
}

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

    constexpr bool operator==(const CPatId&) const = default;
    auto operator<=>(const CPatId& other) const
    {
        return std::tie(grid, kind, number) <=> std::tie(other.grid, other.kind, other.number);
    }

    static CPatId Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// The four-byte form, for stores whose patterns have no kinds.
struct CCompactPatId {
    int16_t grid = NoGrid;
    int16_t number = CPatId::NoNumber;

    CPatId ToPatId() const { return CPatId(grid, number); }
    bool IsValid() const { return ToPatId().IsValid(); }

    auto operator<=>(const CCompactPatId&) const = default;

    static CCompactPatId Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// In a valid pair the smaller grapheme comes first or, of one grapheme, the smaller kind.
struct CPatIdPair {
    CPatId first;
    CPatId second;

    bool IsValid() const;
    auto operator<=>(const CPatIdPair&) const = default;

    static CPatIdPair Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

struct CCompactPatIdPair {
    CCompactPatId first;
    CCompactPatId second;

    bool IsValid() const { return CPatIdPair{ first.ToPatId(), second.ToPatId() }.IsValid(); }
    auto operator<=>(const CCompactPatIdPair&) const = default;

    static CCompactPatIdPair Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

} // namespace Kestrel
