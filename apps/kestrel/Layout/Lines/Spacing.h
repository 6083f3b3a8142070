// White between letters that is no space: beside the narrow letters of a monospaced face. The recognizer knows a fixed
// pitch only when a whole line has it, so the letters are closed up before it sees them.
#pragma once

#include "Layout/ScanBlocks.h"

namespace Kestrel {

// Sets the shifts of all the lines of a page, which are judged together.
void CloseUpLetters(std::span<CScanBlock> blocks);

} // namespace Kestrel
