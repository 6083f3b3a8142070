// Compiles a regular expression into a deterministic machine that reads one character at a time. The pattern must
// match the whole word.
//
//     x  \x      the character; a backslash takes the meaning from any of  \ . [ ] ( ) { } | * + ? - ^
//     .          any character          \d  a digit          \l  a letter          \w  either
//     [a-z\d]    any of these           [^a-z]  any other
//     (x)  x|y   a group, alternatives
//     x*  x+  x?  x{3}  x{2,}  x{2,5}   repeats
//     (?^x)      x as a superscript     (?_x)  x as a subscript
#pragma once

#include "Platform/Machines/Machine.h"

#include <Kestrel/Errors.h>

namespace RegExp {

inline constexpr Vsk::CError ERR_BAD_REGEXP{ "ERR_BAD_REGEXP", "wrong regular expression: %0" };
inline constexpr Vsk::CError ERR_REGEXP_TOO_COMPLEX{ "ERR_REGEXP_TOO_COMPLEX",
                                                     "the regular expression is too complex" };

// With letters given, the machine reads no other characters. With unknownMatchesAny, a cell that could not be read
// may be any character that the pattern allows there. A backward machine reads the last character first.
Machines::MachinePtr Compile(std::u16string_view pattern, const Machines::CPositionSets* letters = nullptr,
                             bool unknownMatchesAny = false, bool isBackward = false);

} // namespace RegExp
