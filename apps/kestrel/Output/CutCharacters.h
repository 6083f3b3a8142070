// Chinese, Japanese and Korean characters that were read as two, one for each piece of their ink.
#pragma once

#include "Output/TextParts.h"

namespace Kestrel {

// The size is that of an ideograph.
void JoinCutCharacters(CRecognizerTextLine& line, int size, bool isColumn);

} // namespace Kestrel
