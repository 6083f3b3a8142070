// Directed segments and lines on a character image.
#pragma once

#include "Images/Geometry/ImagePoint.h"

namespace Kestrel {

struct CImageRect;

struct CImageSegment {
    CImagePoint first;
    CImagePoint second;

    constexpr bool IsDefined() const { return first.IsDefined() && second.IsDefined(); }

    // The point at a fraction of the way from the first end to the second.
    CImagePoint Interpolate(CFixedNumber fraction) const;
    CImagePoint GetMiddlePoint() const { return Interpolate(CFixedNumber::FromRatio(1, 2)); }
    CImageRect GetBoundingRect() const;

    // These answer the undefined point when an end is undefined.
    CImagePoint GetPointAt(CFixedNumber fraction) const { return IfDefined(Interpolate(fraction)); }
    CImagePoint GetLeftPoint() const { return IfDefined(first.x <= second.x ? first : second); }
    CImagePoint GetTopPoint() const { return IfDefined(first.y <= second.y ? first : second); }
    CImagePoint GetBottomPoint() const { return IfDefined(first.y > second.y ? first : second); }

    // These refuse a segment with an undefined end.
    CFixedNumber GetWidth() const;
    CFixedNumber GetHeight() const;
    int GetMaxX() const;
    int GetDirection() const;
    CFixedNumber GetLength() const { return first.GetDistance(second); }
    // In whole pixels.
    CFixedNumber GetDistance(CImagePoint point) const;

    // With its ends swapped unless it already runs less than a right angle away from the direction.
    CImageSegment OrientTowards(int angle) const;

    constexpr bool operator==(const CImageSegment&) const = default;

private:
    CImagePoint IfDefined(CImagePoint point) const { return IsDefined() ? point : CImagePoint::Undefined(); }
    void CheckDefined() const;
};

// In whole pixels.
inline int GetSegmentLength(const CImageSegment& segment)
{
    return GetVectorLength(segment.first, segment.second);
}

// In whole pixels; 0 when the segments meet. The two ends of each must differ.
int GetSegmentsDistance(const CImageSegment& one, const CImageSegment& other);

class CImageLine {
public:
    constexpr CImageLine(CImagePoint point, int direction) : point_(point), direction_(direction) {}
    static CImageLine FromPoints(CImagePoint from, CImagePoint toward);
    static CImageLine FromSegment(const CImageSegment& segment) { return { segment.first, segment.GetDirection() }; }

    constexpr bool IsDefined() const { return point_.IsDefined(); }
    constexpr CImagePoint GetPoint() const { return point_; }
    int GetDirection() const;
    constexpr int GetUncheckedDirection() const { return direction_; }
    // In whole pixels; positive on the side of increasing angles, which is below a line of direction 0.
    CFixedNumber GetSignedDistance(CImagePoint point) const;
    // Turned around unless it already runs less than a right angle away from the direction.
    CImageLine OrientTowards(int angle) const;

    constexpr bool operator==(const CImageLine&) const = default;

private:
    CImagePoint point_;
    int direction_;
};

} // namespace Kestrel
