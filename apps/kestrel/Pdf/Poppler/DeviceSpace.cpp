/*
 * Applies the matrices of the graphics state to points and distances. Points are rounded to
 * pixels, while distances stay fractions.
 */
#include "Pdf/Poppler/DeviceSpace.h"

#include <GfxState.h>

#include <algorithm>

namespace Kestrel {

int ToPixel(double value)
{
    // Far fits an int with room to spare. NaN is caught first, since clamp would pass it on.
    constexpr double Far = 1 << 20;
    return static_cast<int>(std::lround(std::isnan(value) ? Far : std::clamp(value, -Far, Far)));
}

CPoint ToDevice(GfxState& state, double x, double y)
{
    state.transform(x, y, &x, &y);
    return { ToPixel(x), ToPixel(y) };
}

CVector DeltaToDevice(GfxState& state, double x, double y)
{
    state.transformDelta(x, y, &x, &y);
    return { x, y };
}

CVector TextDeltaToDevice(GfxState& state, double x, double y)
{
    // The text matrix leads only to the coordinates of the page, so the second step is needed.
    state.textTransformDelta(x, y, &x, &y);
    return DeltaToDevice(state, x, y);
}

CRect PixelAt(CPoint point)
{
    return { point.x, point.y, point.x + 1, point.y + 1 };
}

CRect Clipped(GfxState& state, const CRect& rect)
{
    double left = 0, top = 0, right = 0, bottom = 0;
    state.getClipBBox(&left, &top, &right, &bottom);
    return rect & CRect(ToPixel(left), ToPixel(top), ToPixel(right), ToPixel(bottom));
}

} // namespace Kestrel
