// A dot has so little ink that blur and faded print leave it lighter than any threshold that suits the letters. Without
// it, 7.42 would be 7 42.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// Looks on the gray scan between the letters of a line, and sets the full stops and colons that it finds there anew.
void RestoreFaintDots(CScanLine& line, const CPix& gray);

} // namespace Kestrel
