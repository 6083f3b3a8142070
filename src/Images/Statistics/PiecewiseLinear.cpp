/*
 * Evaluates curves given as lists of points, and reads a monotone one backwards. Both
 * interpolations share one search for the segment around x and pass in only their own arithmetic.
 * The inversion first settles the direction of the curve and then searches by y, so that rising
 * and falling curves take the same path.
 */
#include "Images/Statistics/PiecewiseLinear.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <cstdint>

namespace Kestrel {

namespace {

template <class Point, class Interpolate>
auto Evaluate(decltype(Point::x) x, std::span<const Point> curve, Interpolate interpolate)
{
    VSK_ASSERT(curve.size() >= 2);
    if (x <= curve.front().x)
        return curve.front().y;
    if (x >= curve.back().x)
        return curve.back().y;
    // The last point is left out of the search and is its result when no inner point fits, so
    // `right` is never the end and has a point before it.
    const auto right =
        std::find_if(curve.begin() + 1, curve.end() - 1, [x](const Point& point) { return x <= point.x; });
    return interpolate(right[-1], *right);
}

// 1 for a rising curve and -1 for a falling one; any other is an error.
int DirectionOf(std::span<const CCurvePoint> curve)
{
    VSK_ASSERT(curve.size() >= 2 && curve.front().y != curve.back().y);
    const int direction = curve.front().y < curve.back().y ? 1 : -1;
    for (std::size_t i = 1; i < curve.size(); ++i)
        VSK_ASSERT(curve[i].x > curve[i - 1].x && direction * curve[i].y >= direction * curve[i - 1].y);
    return direction;
}

} // namespace

int InterpolatePiecewiseLinear(int x, std::span<const CCurvePoint> curve)
{
    return Evaluate(
        x, curve,
        [x](CCurvePoint a, CCurvePoint b) {
            // From (0, 10) to (3, 0), x = 1 gives 10 + -10 / 3 = 7.
            return a.y
                   + static_cast<int>((std::int64_t(b.y) - a.y) * (std::int64_t(x) - a.x) / (std::int64_t(b.x) - a.x));
        });
}

double InterpolatePiecewiseLinear(double x, std::span<const CRealCurvePoint> curve)
{
    return Evaluate(
        x, curve, [x](CRealCurvePoint a, CRealCurvePoint b) { return a.y + (x - a.x) * ((b.y - a.y) / (b.x - a.x)); });
}

int InvertPiecewiseLinear(int y, std::span<const CCurvePoint> curve)
{
    const int direction = DirectionOf(curve);
    const auto reached = std::find_if(curve.begin(), curve.end(),
                                      [&](CCurvePoint point) { return direction * point.y >= direction * y; });
    if (reached == curve.end())
        return curve.back().x;
    // For the points (0, 0), (10, 5), (20, 5), (30, 9), y = 5 gives (10 + 20) / 2 = 15.
    if (reached->y == y) {
        const auto beyond = std::find_if(reached, curve.end(), [y](CCurvePoint point) { return point.y != y; });
        return (reached->x + beyond[-1].x) / 2;
    }
    if (reached == curve.begin())
        return curve.front().x;
    // Steps back from the reached point: on the same curve y = 2 gives 10 + 10 * -3 / 5 = 4.
    return reached->x
           + static_cast<int>(std::int64_t(reached->x - reached[-1].x) * (y - reached->y)
                              / (reached->y - reached[-1].y));
}

} // namespace Kestrel
