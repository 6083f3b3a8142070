// The questions that a structural pattern can ask of any piece of a character's contours: a whole contour, a stretch of
// one, or a set of both. A search that finds nothing answers the undefined pixel, and ties go to the first pixel.
#pragma once

#include "Images/Contours/ContourPixel.h"

namespace Kestrel {

class CImageContourPart : public Vsk::IObject {
public:
    // Whether the part holds anything.
    virtual bool IsValid() const = 0;
    virtual bool ContainsPoint(const CContourPixel& pixel) const = 0;
    virtual const CContourImage& GetContourImage() const = 0;

    virtual CImageRect GetRect() const = 0;
    virtual int GetLength() const = 0;
    // The size along a direction.
    virtual CFixedNumber GetExtent(int angle) const = 0;
    virtual CFixedNumber GetDistance(CImagePoint point) const = 0;
    // Of the contour with its holes, whichever stretch of it the part is; about a quarter of a bar's width.
    virtual CFixedNumber GetStrokeWidth() const = 0;

    // The pixel farthest in a direction.
    CContourPixel GetExtremePixel(int angle) const { return GetExtremePixelInRect(angle, GetRect()); }
    virtual CContourPixel GetExtremePixelInRect(int angle, const CImageRect& rect) const = 0;
    virtual CContourPixel GetClosestPixel(CImagePoint point) const = 0;
    // The sector opens from the first angle to the second.
    virtual CContourPixel GetClosestPixelInSector(CImagePoint point, int fromAngle, int toAngle) const = 0;
    // Among the pixels where the contour runs within 45 degrees of the direction.
    virtual CContourPixel GetClosestPixelInDirection(CImagePoint point, int angle) const = 0;
    virtual CContourPixel GetRayHit(CImagePoint point, int angle) const = 0;
};

// A direction as 1024 times its cosine and sine, for measuring vectors along it and across it.
class CHeading {
public:
    explicit CHeading(int angle) : unit_{ GetCosine(NormalizeAngle(angle)), GetSine(NormalizeAngle(angle)) } {}

    CImageVector GetUnit() const { return unit_; }
    int Along(CImageVector vector) const { return vector.x * unit_.x + vector.y * unit_.y; }
    int Along(CImagePoint point) const { return Along(point - CImagePoint()); }
    // Positive on the side of increasing angles.
    int Across(CImageVector vector) const { return vector.y * unit_.x - vector.x * unit_.y; }

private:
    CImageVector unit_;
};

inline int64_t GetSquaredDistance(CImagePoint p, CImagePoint q)
{
    const auto [dx, dy] = q - p;
    return int64_t{ dx } * dx + int64_t{ dy } * dy;
}

} // namespace Kestrel
