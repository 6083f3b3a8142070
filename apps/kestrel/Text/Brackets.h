// Brackets that the library takes for letters.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

void RestoreEmptyBrackets(CWords& words, int xHeight);

} // namespace Kestrel
