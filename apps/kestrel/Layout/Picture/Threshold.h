// What is ink in a gray picture.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// Black where the shade is below the threshold, which may be 0 to 255.
CPix Binarize(const CPix& gray, int threshold);

} // namespace Kestrel
