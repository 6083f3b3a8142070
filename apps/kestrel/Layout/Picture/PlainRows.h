// Tells whether a picture plainly shows lines of print, even where no letter is whole.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// Counts the lines in each of many narrow strips: those at an even pitch that go on in the next strip.
int CountPlainRows(PIX* picture);

} // namespace Kestrel
