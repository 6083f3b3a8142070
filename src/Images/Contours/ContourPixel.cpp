/*
 * Places a pixel on the closed loop of a contour and derives the direction of the contour there
 * from its two neighbours.
 */
#include "Images/Contours/ContourPixel.h"

namespace Kestrel {

CContourPixel::CContourPixel(const CContour& contour, int index) : contour_(contour)
{
    const int count = contour.GetPixelCount();
    // The remainder of a negative index is negative, hence the second round: -1 on 10 pixels gives
    // 9.
    index_ = (index % count + count) % count;
}

int CContourPixel::GetDirection() const
{
    if (contour_->GetPixelCount() == 1)
        return UndefinedAngle;
    const int arriving = GetVectorAngle(GetPoint() - GetPixelBehind(1).GetPoint());
    const int leaving = GetVectorAngle(GetPixelAhead(1).GetPoint() - GetPoint());
    // Half the signed difference is added, since a plain mean of two angles fails where they wrap
    // around.
    return NormalizeAngle(arriving + GetAngleDifference(arriving, leaving) / 2);
}

} // namespace Kestrel
