// Keeps the tone marks of Vietnamese over their letters.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// An acute or a hook beside a circumflex may reach past the letter. The recognizer would cut there, and take the letter
// without it for a whole one.
void MoveMarksOverLetters(CScanLine& line);

} // namespace Kestrel
