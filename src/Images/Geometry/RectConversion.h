// From the rectangles of character images, which include all four sides, to those of the rest of the library.
#pragma once

#include "Images/Geometry/ImageRect.h"
#include <Kestrel/Rect.h>

namespace Kestrel {

// Empty for the undefined rectangle and for one whose sides are swapped.
constexpr CRect ToExclusive(const CImageRect& rect)
{
    return { rect.left, rect.top, rect.right + 1, rect.bottom + 1 };
}

} // namespace Kestrel
