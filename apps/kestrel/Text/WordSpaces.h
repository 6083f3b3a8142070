// The library settles spaces by the gaps of a line and by its words. Here the signs beside a gap tell whether it is
// one.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

// Parts what the library has drawn together, wherever there is room for a space.
void PartGluedWords(CWords& words, int xHeight);

void SettleWordSpaces(CWords& words, int xHeight);

} // namespace Kestrel
