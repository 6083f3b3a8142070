// Lines are read at a power of two times the scale of the page.
#pragma once

#include <Kestrel/Rect.h>

namespace Kestrel {

// Truncates toward zero.
constexpr int ScaleByShift(int value, int shift)
{
    return shift >= 0 ? value * (1 << shift) : value / (1 << -shift);
}

constexpr CRect ScaleByShift(const CRect& rect, int shift)
{
    return { ScaleByShift(rect.left, shift), ScaleByShift(rect.top, shift), ScaleByShift(rect.right, shift),
             ScaleByShift(rect.bottom, shift) };
}

} // namespace Kestrel
