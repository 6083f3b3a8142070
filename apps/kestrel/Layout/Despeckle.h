// Takes the dirt out of lines, so that it is not read as punctuation.
#pragma once

#include "Layout/ScanLine.h"

namespace Kestrel {

// Removes what is clearly smaller than the dots of these lines, unless it lies where a part of a letter would.
void Despeckle(std::span<CScanLine> lines);

} // namespace Kestrel
