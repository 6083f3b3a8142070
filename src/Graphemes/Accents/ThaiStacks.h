// A Thai consonant with the marks over and under it is one grapheme. There are 2,288 of them, so they have no rows in
// the tables: all about them follows from their ids, and only Thai text has to pay for it.
#pragma once

#include "Graphemes/Accents/AccentKind.h"
#include "Graphemes/Graphemes.h"

namespace Kestrel {

inline constexpr GridId FirstThaiStack = 7916;
inline constexpr GridId LastThaiStack = 10203;

constexpr bool IsThaiStack(GridId grid)
{
    return grid >= FirstThaiStack && grid <= LastThaiStack;
}

// The consonant, or for a tone over a consonant with a vowel below, the stack of those two.
GridId GetThaiStackBase(GridId stack);
// What the stack adds to its base.
AccentKind GetThaiStackAccent(GridId stack);

// The names of the parts, joined: "kaisaraIek".
std::string GetThaiStackName(GridId stack);
// In the order of typing.
std::u16string GetThaiStackText(GridId stack);
// By its name or its text.
std::optional<GridId> FindThaiStack(std::string_view name);

} // namespace Kestrel
