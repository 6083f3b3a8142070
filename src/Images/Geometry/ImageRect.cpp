/*
 * Builds rectangles from corners, from fixed-point bounds or from offsets around a point, and
 * finds places inside a rectangle by fractions of its size. The factories check the order of the
 * sides before rounding to whole pixels. GetSubRect places two corners through GetPointAt and
 * leaves their order to the caller.
 */
#include "Images/Geometry/ImageRect.h"

namespace Kestrel {

CImageRect CImageRect::FromCorners(CImagePoint topLeft, CImagePoint bottomRight)
{
    topLeft.CheckDefined();
    bottomRight.CheckDefined();
    CheckInterpreterArgument(topLeft.x <= bottomRight.x && topLeft.y <= bottomRight.y, "Corners are swapped.");
    return { topLeft.x, topLeft.y, bottomRight.x, bottomRight.y };
}

CImageRect CImageRect::FromFixedBounds(CFixedNumber left, CFixedNumber top, CFixedNumber right, CFixedNumber bottom)
{
    // Equal sides are allowed, and so are sides that round to the same column: 2.1 and 2.4 both
    // become 2, which still holds one column.
    CheckInterpreterArgument(left <= right && top <= bottom, "Sides are swapped.");
    return { left.Round(), top.Round(), right.Round(), bottom.Round() };
}

CImageRect CImageRect::AroundPoint(CImagePoint point, CFixedNumber right, CFixedNumber left, CFixedNumber bottom,
                                   CFixedNumber top)
{
    point.CheckDefined();
    // Two comparisons test four signs: the larger of left and top must not be positive, the
    // smaller of right and bottom not negative.
    CheckInterpreterArgument(std::max(left, top).Raw() <= 0 && std::min(right, bottom).Raw() >= 0,
                             "The rectangle does not hold its point.");
    return { point.x + left.Round(), point.y + top.Round(), point.x + right.Round(), point.y + bottom.Round() };
}

CImagePoint CImageRect::GetPointAt(CFixedNumber across, CFixedNumber down) const
{
    // Fractions run from the first column to the last, both included. With left 10 and right 20, a
    // quarter is 2.5, which rounds up to column 13.
    return { left + (across * (right - left)).Round(), top + (down * (bottom - top)).Round() };
}

CImageRect CImageRect::GetSubRect(CFixedNumber fromLeft, CFixedNumber fromTop, CFixedNumber toRight,
                                  CFixedNumber toBottom) const
{
    const CImagePoint topLeft = GetPointAt(fromLeft, fromTop);
    const CImagePoint bottomRight = GetPointAt(toRight, toBottom);
    return { topLeft.x, topLeft.y, bottomRight.x, bottomRight.y };
}

} // namespace Kestrel
