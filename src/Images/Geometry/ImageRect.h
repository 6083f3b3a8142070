// A rectangle of pixels on a character image. Unlike CRect it includes all four sides: (3, 4, 3, 4) holds one pixel.
#pragma once

#include "Images/Geometry/ImageSegment.h"

#include <algorithm>

namespace Kestrel {

// Sides are stored as given, without a check of their order; swapped sides are how Undefined
// expresses emptiness. A default-constructed rectangle is not empty: it holds the pixel (0, 0).
struct CImageRect {
    int16_t left = 0;
    int16_t top = 0;
    int16_t right = 0;
    int16_t bottom = 0;

    constexpr CImageRect() = default;
    // Takes ints so that callers can pass sums of coordinates, but only the low 16 bits are kept:
    // 40000 would become -25536.
    constexpr CImageRect(int firstColumn, int firstRow, int lastColumn, int lastRow)
        : left(static_cast<int16_t>(firstColumn)),
          top(static_cast<int16_t>(firstRow)),
          right(static_cast<int16_t>(lastColumn)),
          bottom(static_cast<int16_t>(lastRow))
    {
    }

    // Contains nothing, and leaves a union unchanged.
    static constexpr CImageRect Undefined() { return { INT16_MAX, INT16_MAX, INT16_MIN, INT16_MIN }; }
    static constexpr CImageRect FromPoint(CImagePoint point) { return { point.x, point.y, point.x, point.y }; }
    static CImageRect FromCorners(CImagePoint topLeft, CImagePoint bottomRight);
    static CImageRect FromFixedBounds(CFixedNumber left, CFixedNumber top, CFixedNumber right, CFixedNumber bottom);
    // The sides are offsets from the point, so `left` and `top` are at most 0.
    static CImageRect AroundPoint(CImagePoint point, CFixedNumber right, CFixedNumber left, CFixedNumber bottom,
                                  CFixedNumber top);
    // Halves round up on both sides, so a half width of 2.5 reaches 3 columns to the right but 2
    // to the left. Negative half sizes fail the check in AroundPoint.
    static CImageRect AroundPointSymmetric(CImagePoint point, CFixedNumber halfWidth, CFixedNumber halfHeight)
    {
        return AroundPoint(point, halfWidth, -halfWidth, halfHeight, -halfHeight);
    }

    constexpr bool Contains(CImagePoint point) const
    {
        return left <= point.x && point.x <= right && top <= point.y && point.y <= bottom;
    }
    constexpr bool Intersects(const CImageRect& other) const
    {
        // Neither rectangle may start after the other ends. Sharing a border pixel is enough: (0,
        // 0, 3, 3) and (3, 3, 5, 5) meet at (3, 3).
        return left <= other.right && other.left <= right && top <= other.bottom && other.top <= bottom;
    }
    constexpr CImageRect Union(const CImageRect& other) const
    {
        // The extremes in Undefined lose every comparison here, so it can serve as the start when
        // a bounding rectangle is accumulated.
        return { std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                 std::max(bottom, other.bottom) };
    }

    // The division drops the half toward zero: columns 2 and 5 give 3, while -5 and -2 give -3.
    constexpr CImagePoint GetCenter() const { return { (left + right) / 2, (top + bottom) / 2 }; }
    // Both border rows and columns count, hence the + 1: (3, 4, 5, 4) is 3 columns by 1 row, 3
    // pixels.
    constexpr int GetArea() const { return static_cast<int>(int64_t{ bottom - top + 1 } * (right - left + 1)); }

    // Vertical sides run from top to bottom and horizontal ones from left to right, which fixes
    // the direction of the segments.
    constexpr CImageSegment GetLeftSide() const { return { { left, top }, { left, bottom } }; }
    constexpr CImageSegment GetRightSide() const { return { { right, top }, { right, bottom } }; }
    constexpr CImageSegment GetTopSide() const { return { { left, top }, { right, top } }; }
    constexpr CImageSegment GetBottomSide() const { return { { left, bottom }, { right, bottom } }; }

    // A middle column or row belongs to both halves.
    constexpr CImageRect GetLeftHalf() const { return { left, top, left + (right - left) / 2, bottom }; }
    constexpr CImageRect GetTopHalf() const { return { left, top, right, top + (bottom - top) / 2 }; }
    // Rounding the offset up makes this half start at the middle column if there is one: columns
    // 0..4 split into 0..2 and 2..4, columns 0..5 into 0..2 and 3..5.
    constexpr CImageRect GetRightHalf() const { return { left + (right - left + 1) / 2, top, right, bottom }; }
    constexpr CImageRect GetBottomHalf() const { return { left, top + (bottom - top + 1) / 2, right, bottom }; }

    // Places are given as fractions of the width and of the height.
    CImagePoint GetPointAt(CFixedNumber across, CFixedNumber down) const;
    CImageRect GetSubRect(CFixedNumber fromLeft, CFixedNumber fromTop, CFixedNumber toRight,
                          CFixedNumber toBottom) const;

    constexpr bool operator==(const CImageRect&) const = default;
};

} // namespace Kestrel
