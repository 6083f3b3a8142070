// The glyphs of the scripts that have to be shaped: a Thai mark takes its place from its consonant, and an Arabic
// letter its form from its neighbours.
#pragma once

#include "Recipe.h"

#include <span>

namespace Kestrel {

// A letter in the midst of a word.
struct CJoinedLetter {
    // With the neighbours that it joins. The middle of the letter is at x = 0.
    COutline outline;
    // Where it passes into them; nothing on a side that is free.
    std::optional<float> leftJoin;
    std::optional<float> rightJoin;
};

// A character with its marks, or marks alone as they stand on a consonant. Nothing if the face lacks any of them.
std::optional<COutline> ShapeCharacter(const CTypeface& typeface, std::u32string_view text);

// An Arabic letter or ligature, in any of its forms.
bool IsJoiningCharacter(char32_t character);
// Sets it between neighbours that are drawn from the characters. Nothing if the face lacks the ligature, or makes a
// ligature of the letter and a neighbour.
std::optional<CJoinedLetter> ShapeJoinedLetter(const CTypeface& typeface, std::u32string_view character,
                                               std::span<const CCharacter> characters, CRandom& random);

} // namespace Kestrel
