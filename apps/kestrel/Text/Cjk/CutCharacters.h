// Chinese, Japanese and Korean characters that were read as two, one for each piece of their ink.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

// The size is that of an ideograph.
void JoinCutCharacters(CRecognizerTextLine& line, int size, bool isColumn);

} // namespace Kestrel
