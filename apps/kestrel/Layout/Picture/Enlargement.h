// Gray pictures of small print, enlarged to where its letters keep their shape.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// By linear interpolation between the pixels. The scale is at least 1.
CPix Enlarge(const CPix& gray, float scale);

} // namespace Kestrel
