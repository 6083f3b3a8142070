// Directed lines, and vectors, whose arithmetic wraps at 32 bits.
#include "Images/Contours/PartShape.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"
#include "Script/Library/Shifts.h"

namespace Kestrel::Qel {

namespace {

// An undefined point with direction 0 stands for the missing line. Codes 2 and 3 share it.
Line MakeUndefined()
{
    return { Point::Undefined(), 0 };
}

// Across the vertical through its point.
Line Mirror(Line line)
{
    // The inner normalisation keeps the subtraction from overflowing on a huge direction, and the
    // outer one brings the result back into range. A direction of 30 becomes 150, 370 becomes 170,
    // and 90 stays as it is. The point is kept.
    return { line.GetPoint(), NormalizeAngle(180 - NormalizeAngle(line.GetUncheckedDirection())) };
}

Vector Add(Vector a, Vector b)
{
    return { static_cast<int>(int64_t{ a.x } + b.x), static_cast<int>(int64_t{ a.y } + b.y) };
}

// Each component is rounded on its own, so a short vector can change its direction: (5, 1) times
// 0.25 gives (1, 0).
Vector Scale(Vector vector, Number factor)
{
    return { (factor * vector.x).Round(), (factor * vector.y).Round() };
}

// Lines and vectors are numbered separately, so the codes start again at 0 for the vectors. The
// first row needs a lambda because a constructor has no address to bind. Code 5 only exchanges its
// operands, so both orders of a product round alike.
constexpr CFunction Functions[] = {
    Bind<[](Point point, Direction direction) { return Line(point, direction); }>(0, "Line"),
    Bind<&Line::FromPoints>(1, "Line"),
    Bind<MakeUndefined>(2, "UndefinedLine"),
    Bind<MakeUndefined>(3, "UndefinedLine"),
    Bind<Mirror>(4, "Mirrored"),
    Bind<&Line::OrientTowards, Line(Line, Direction)>(6, "Oriented"),
    Bind<&Line::FromSegment>(10, "Line"),
    Bind<GetRegressionLine>(11, "RegressionLine"),
    Bind<GetMainHorizontalLine>(12, "MainHorizontalLine"),
    Bind<GetMainVerticalLine>(13, "MainVerticalLine"),

    Bind<[](XCoordinate dx, YCoordinate dy) {
        return Vector{ dx, dy };
    }>(0, "Vector"),
    Bind<Add>(1, "+"),
    Bind<[](Vector a, Vector b) { return Add(a, Negate(b)); }>(2, "-"),
    Bind<Negate>(3, "-"),
    Bind<Scale>(4, "*"),
    Bind<[](Number factor, Vector vector) { return Scale(vector, factor); }>(5, "*"),
    Bind<&Vector::DivideByFixed>(6, "/"),
};

} // namespace

CFunctionGroup GetLineFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
