// Moving by a vector that a script has made, whose components may be of any size.
#pragma once

#include "Images/Geometry/ImagePoint.h"

namespace Kestrel::Qel {

// Both wrap on overflow.
constexpr CImageVector Negate(CImageVector vector)
{
    return { static_cast<int>(-int64_t{ vector.x }), static_cast<int>(-int64_t{ vector.y }) };
}

constexpr CImagePoint Shift(CImagePoint point, CImageVector shift)
{
    return point + CImageVector{ static_cast<int16_t>(shift.x), static_cast<int16_t>(shift.y) };
}

} // namespace Kestrel::Qel
