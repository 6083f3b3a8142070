// Points of a character image, and the lengths and directions between them. Both come from small tables, which makes
// them cheap and the same on every machine, at the price of about two significant digits.
#pragma once

#include "Images/Geometry/Angles.h"

#include <cstdint>

namespace Kestrel {

struct CImagePoint {
    static constexpr int16_t UndefinedCoordinate = -32768;

    int16_t x = 0;
    int16_t y = 0;

    constexpr CImagePoint() = default;
    constexpr CImagePoint(int column, int row) : x(static_cast<int16_t>(column)), y(static_cast<int16_t>(row)) {}

    static constexpr CImagePoint Undefined() { return { UndefinedCoordinate, 0 }; }
    constexpr bool IsDefined() const { return x != UndefinedCoordinate; }
    constexpr void CheckDefined() const { CheckInterpreterArgument(IsDefined(), "Point is undefined."); }

    int GetX() const;
    int GetY() const;
    // To 1/32 of a pixel.
    CFixedNumber GetDistance(CImagePoint other) const;

    constexpr bool operator==(const CImagePoint&) const = default;
};

struct CImageVector {
    int x = 0;
    int y = 0;

    // Each component to the nearest whole number; a zero divisor gives the zero vector.
    CImageVector DivideByFixed(CFixedNumber divisor) const;

    constexpr bool operator==(const CImageVector&) const = default;
};

constexpr CImageVector operator-(CImagePoint to, CImagePoint from)
{
    return { to.x - from.x, to.y - from.y };
}

constexpr CImagePoint operator+(CImagePoint point, CImageVector shift)
{
    return { point.x + shift.x, point.y + shift.y };
}

// Fine lengths are measured in this many parts of a pixel.
inline constexpr int SubpixelsPerPixel = 32;

// In whole pixels.
int GetVectorLength(CImageVector vector);
inline int GetVectorLength(CImagePoint p, CImagePoint q)
{
    return GetVectorLength(q - p);
}

inline int GetLengthInSubpixels(CImageVector vector)
{
    return GetVectorLength(CImageVector{ vector.x * SubpixelsPerPixel, vector.y * SubpixelsPerPixel });
}

// The direction of a non-zero vector, in -180..180.
int GetVectorAngle(CImageVector vector);
// Mind the order: this is the direction from the SECOND point to the first, that of `head - tail`.
inline int GetVectorAngle(CImagePoint head, CImagePoint tail)
{
    return GetVectorAngle(head - tail);
}

// How far the end of the vector lies from the line through its start, in whole pixels; positive on the side of
// increasing angles.
int GetPerpendicularDeviation(CImageVector vector, int lineDirection);
// The same for `point` and the line from `origin` through `toward`.
inline int GetPerpendicularDeviation(CImagePoint toward, CImagePoint origin, CImagePoint point)
{
    return GetPerpendicularDeviation(point - origin, GetVectorAngle(toward - origin));
}

} // namespace Kestrel
