// Word lists hold every letter of the alphabet, but few letters are words.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"

namespace Kestrel {

// Where the words of the language are not known, true of any letter but an l, which alone is always a 1 or an I.
bool IsOneLetterWord(char16_t letter, LanguageId language);

} // namespace Kestrel
