// Spaces on a line with ideographs. The library closes up what stands near one, even the words of a European name.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

// The size is that of an ideograph.
void SettleIdeographSpaces(CRecognizerTextLine& line, int size);

} // namespace Kestrel
