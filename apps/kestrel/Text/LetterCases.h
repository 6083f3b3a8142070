// Tells capitals from small letters by their height, where the library has no dictionary to tell them by.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

void SettleLetterCases(CWords& words, int xHeight);

} // namespace Kestrel
