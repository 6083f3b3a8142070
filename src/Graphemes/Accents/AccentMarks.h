// The detached marks of the accents, and which accents a reader may take for which.
#pragma once

#include "Graphemes/Accents/AccentKind.h"
#include "Graphemes/Graphemes.h"

#include <span>

namespace Kestrel {

// Where the mark stands follows from its kind: IsAccentAbove, IsAccentBelow, IsTouchingAccent.
struct CAccentMark {
    GridId mark;
    AccentKind kind;
};

// Sorted by mark, then by kind. One mark may serve several kinds.
std::span<const CAccentMark> GetAccentMarks();
// The smallest kind that the mark serves. A grapheme that is no mark is an internal error.
AccentKind GetAccentOfMark(GridId mark);
// The kind must be separable.
GridId GetMarkOfAccent(AccentKind kind);

struct CAccentConfusion {
    AccentKind printed;
    AccentKind meant;
    bool isWeak;
};

// In ascending order of the accent meant.
std::span<const CAccentConfusion> GetAccentConfusions(AccentKind printed);

} // namespace Kestrel
