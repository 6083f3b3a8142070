// Unicode blocks by name: "Thai", "Hiragana", "CJKUnifiedIdeographs".
#pragma once

#include <Kestrel/UnicodeSet.h>

#include <string_view>

namespace UnicodeScripts {

bool IsValidName(std::string_view name);

// Every code point of the block, assigned or not. An unknown name is an internal error.
Vsk::CUnicodeSet GetCharacters(std::string_view name);

} // namespace UnicodeScripts
