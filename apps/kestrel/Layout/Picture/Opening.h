// What is thick enough in a bilevel picture.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// The black that rectangles of this size can cover without covering any white.
CPix Open(const CPix& bilevel, int width, int height);

} // namespace Kestrel
