// Languages as people name them.
#pragma once

#include "Platform/Languages/Languages.h"

namespace Languages {

// "German", "de", "deu" or "en-GB", in either case; InvalidId for anything else.
LanguageId FindByNameOrCode(std::string_view text);

// Empty for a language that only borrows the letters of another's locale.
std::string_view GetIsoCode(LanguageId language);

} // namespace Languages
