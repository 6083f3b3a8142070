// The characters of each letter case, and of combinations of them.
#pragma once

#include "Platform/Languages/Unicode.h"

namespace Kestrel {

enum class CaseMask {
    Caseless = 1,
    Lower = 2,
    Upper = 4,
    Title = 8,
    LowerOrCaseless = Lower | Caseless,
    UpperOrCaseless = Upper | Caseless,
    LowerOrTitle = Lower | Title,
    UpperOrTitle = Upper | Title,
};

const Vsk::CUnicodeSet& LetterCaseSet(CaseMask mask);
const Vsk::CUnicodeSet& LetterCaseSet(Unicode::SymbolCase letterCase);

} // namespace Kestrel
