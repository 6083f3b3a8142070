// Brackets that the library takes for letters or figures.
#pragma once

#include "Output/TextParts.h"

namespace Kestrel {

void RestoreBrackets(CWords& words, int xHeight);

} // namespace Kestrel
