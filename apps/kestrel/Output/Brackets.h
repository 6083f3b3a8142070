// Brackets that the library takes for letters.
#pragma once

#include "Output/TextParts.h"

namespace Kestrel {

void RestoreEmptyBrackets(CWords& words, int xHeight);

} // namespace Kestrel
