// The script that a language is written in, for the rules about letter shapes that depend on it.
#pragma once

#include "Platform/Languages/Languages.h"

namespace Kestrel {

enum class WritingSystem { Latin, Cyrillic, Greek, Armenian, Hebrew, Other };

// The script whose basic alphabet shares the most letters with these; the earlier one on a tie.
WritingSystem GetWritingSystem(const Vsk::CUnicodeSet& letters);
// Other for an id that is no language.
WritingSystem GetLanguageWritingSystem(Languages::LanguageId language);

} // namespace Kestrel
