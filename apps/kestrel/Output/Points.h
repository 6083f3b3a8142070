// The white beside a point. Monospaced print has some in the midst of an amount or an address, as in "29. 70" and
// "www.example. org", and the library takes it for a space.
#pragma once

#include "Output/TextParts.h"

namespace Kestrel {

void CloseUpPoints(CWords& words);

} // namespace Kestrel
