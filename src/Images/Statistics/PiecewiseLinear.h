// Curves given by a few points, through which measures become scores and thresholds. A curve has at least two points,
// ordered by x, and is flat beyond its ends.
#pragma once

#include <span>

namespace Kestrel {

struct CCurvePoint {
    int x = 0;
    int y = 0;

    bool operator==(const CCurvePoint&) const = default;
};

struct CRealCurvePoint {
    double x = 0;
    double y = 0;
};

// The division truncates toward zero.
int InterpolatePiecewiseLinear(int x, std::span<const CCurvePoint> curve);
double InterpolatePiecewiseLinear(double x, std::span<const CRealCurvePoint> curve);
// The x at which a rising or falling curve reaches y; of a flat stretch, the middle.
int InvertPiecewiseLinear(int y, std::span<const CCurvePoint> curve);

} // namespace Kestrel
