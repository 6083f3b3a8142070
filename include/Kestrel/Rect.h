// Points and rectangles in pixels. The y axis points down; right and bottom are exclusive.
#pragma once

#include <algorithm>
#include <cstdint>

namespace Vsk {

// Plain value types for pixel geometry, computed without range checks. A rectangle whose left
// reaches its right, or top its bottom, is empty whatever its numbers. Intersection and union turn
// an empty result into the zero rectangle, so such results compare equal; Intersects and the
// compound operators rest on these two.
struct CPoint {
    int x = 0;
    int y = 0;

    friend constexpr CPoint operator+(CPoint a, CPoint b) { return { a.x + b.x, a.y + b.y }; }
    friend constexpr CPoint operator-(CPoint a, CPoint b) { return { a.x - b.x, a.y - b.y }; }
    bool operator==(const CPoint&) const = default;
};

struct CRect {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    constexpr CRect() = default;
    constexpr CRect(int left, int top, int right, int bottom) : left(left), top(top), right(right), bottom(bottom) {}

    constexpr int Width() const { return right - left; }
    constexpr int Height() const { return bottom - top; }
    // Emptiness is tested first because two negative sides would give a positive product: (5, 5,
    // 2, 2) would yield 9. Widening before the multiplication keeps large sides from overflowing
    // int.
    constexpr int64_t Area() const { return IsEmpty() ? 0 : int64_t{ Width() } * Height(); }
    constexpr bool IsEmpty() const { return left >= right || top >= bottom; }
    constexpr CPoint TopLeft() const { return { left, top }; }

    constexpr bool Contains(CPoint point) const
    {
        return left <= point.x && point.x < right && top <= point.y && point.y < bottom;
    }
    // Compares edges only, so an empty rectangle counts as contained when its edges lie within.
    constexpr bool Contains(const CRect& other) const
    {
        return left <= other.left && other.right <= right && top <= other.top && other.bottom <= bottom;
    }
    // Rectangles that merely touch do not intersect: (0, 0, 10, 10) and (10, 0, 20, 10) share left
    // 10 and right 10, which is empty.
    constexpr bool Intersects(const CRect& other) const { return !(*this & other).IsEmpty(); }

    constexpr CRect Shifted(int dx, int dy) const { return { left + dx, top + dy, right + dx, bottom + dy }; }
    constexpr CRect Inflated(int dx, int dy) const { return { left - dx, top - dy, right + dx, bottom + dy }; }

    // The common part; the zero rectangle when there is none.
    friend constexpr CRect operator&(const CRect& a, const CRect& b)
    {
        const CRect common(std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                           std::min(a.bottom, b.bottom));
        return common.IsEmpty() ? CRect() : common;
    }

    // The rectangle around both; an empty one adds nothing.
    friend constexpr CRect operator|(const CRect& a, const CRect& b)
    {
        // An empty operand is left out, or its coordinates would stretch the result: the zero
        // rectangle joined with (50, 50, 60, 60) would start at 0, 0.
        if (a.IsEmpty())
            return b.IsEmpty() ? CRect() : b;
        if (b.IsEmpty())
            return a;
        return { std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                 std::max(a.bottom, b.bottom) };
    }

    constexpr CRect& operator&=(const CRect& other) { return *this = *this & other; }
    constexpr CRect& operator|=(const CRect& other) { return *this = *this | other; }
    bool operator==(const CRect&) const = default;
};

} // namespace Vsk

namespace Kestrel {
using Vsk::CPoint;
using Vsk::CRect;
} // namespace Kestrel
