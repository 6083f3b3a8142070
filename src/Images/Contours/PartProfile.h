// The dents that someone sees in a contour part when looking along a direction: from above at 90 degrees. A dip is any
// place that lies farther away than both its rims. A notch is a dip at whose bottom the contour turns a given way; in
// an outline that faces the observer this is counter-clockwise.
#pragma once

#include "Images/Contours/PartShape.h"

namespace Kestrel {

// Without a dent the sizes are 0 and the pixel is undefined. The widths need a multiple of 90 degrees.
CFixedNumber GetDeepestDipDepth(const CSingleContourPart& part, int direction);
int GetDeepestDipWidth(const CSingleContourPart& part, int direction);
CFixedNumber GetDeepestNotchDepth(const CSingleContourPart& part, int direction, Turn turn);
int GetDeepestNotchWidth(const CSingleContourPart& part, int direction, Turn turn);
CContourPixel GetDeepestNotchPixel(const CSingleContourPart& part, int direction, Turn turn);
// Those deeper than the threshold.
int CountNotches(const CSingleContourPart& part, int direction, CFixedNumber threshold, Turn turn);

} // namespace Kestrel
