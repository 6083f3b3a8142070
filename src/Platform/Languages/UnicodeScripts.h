// Unicode blocks by name: "Thai", "Hiragana", "CJKUnifiedIdeographs".
#pragma once

#include <Kestrel/UnicodeSet.h>

#include <string>
#include <string_view>
#include <vector>

namespace UnicodeScripts {

bool IsValidName(std::string_view name);

// Every code point of the block, assigned or not. An unknown name is an internal error.
Vsk::CUnicodeSet GetCharacters(std::string_view name);

struct CRange {
    char16_t first;
    char16_t last;
};

// Of all the blocks, in ascending order.
std::vector<CRange> GetRanges();
// The name of the block that holds the character, for people: "Basic Latin".
std::string GetDisplayName(char16_t member);

} // namespace UnicodeScripts
