// From the coordinates of a PDF page to the pixels of the device that it is drawn on.
#pragma once

#include <Kestrel/Rect.h>

#include <cmath>

class GfxState;

namespace Kestrel {

struct CVector {
    double x = 0;
    double y = 0;

    double Length() const { return std::hypot(x, y); }
};

// A damaged file may ask for places without end, which are brought within reach.
int ToPixel(double value);
CPoint ToDevice(GfxState& state, double x, double y);
CVector DeltaToDevice(GfxState& state, double x, double y);
CVector TextDeltaToDevice(GfxState& state, double x, double y);

CRect PixelAt(CPoint point);
// To what may be painted on.
CRect Clipped(GfxState& state, const CRect& rect);

} // namespace Kestrel
