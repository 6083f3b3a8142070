// Takes the dirt out of lines, so that it is not read as punctuation.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// Removes what is clearly smaller than the dots of these lines, unless it lies where a part of a letter would.
// Where the small pieces are not dirt but the crumbs of faint print, thickens all ink to close the cracks.
void Despeckle(std::span<CScanLine> lines, bool wasGray);

} // namespace Kestrel
