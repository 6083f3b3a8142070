// Angles, which are turns, and directions, which are where something points.
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// Neither of these two looks for the undefined direction.
Angle Add(int a, int b)
{
    return NormalizeAngle(NormalizeAngle(a) + NormalizeAngle(b));
}

Angle Subtract(int a, int b)
{
    return Add(a, -NormalizeAngle(b));
}

Angle Divide(Angle angle, Number divisor)
{
    return NormalizeAngle(Number::Divide(Number(angle), divisor).Round());
}

Angle GetTurn(Direction from, Direction to)
{
    return GetAngleDifference(Reduced(from), Reduced(to));
}

Direction VectorDirection(Vector vector)
{
    return GetVectorAngle(vector);
}

constexpr std::array AngleRows = {
    BindConversion<Same<int>, Angle(Integer)>(0),
    Bind<AbsInteger, Angle(Angle)>(1, "Abs"),
    Bind<Add, Angle(Angle, Angle)>(2, "+"),
    Bind<Add, Angle(Angle, Direction)>(3, "+"),
    Bind<Add, Angle(Direction, Angle)>(4, "+"),
    Bind<Subtract, Angle(Angle, Angle)>(5, "-"),
    Bind<Subtract, Angle(Angle, Direction)>(6, "-"),
    Bind<Subtract, Angle(Direction, Angle)>(7, "-"),
    Bind<Subtract, Angle(Direction, Direction)>(8, "-"),
    Bind<NegateInteger, Angle(Angle)>(9, "-"),
    Bind<Swapped<MultiplyAngle, int, Number>, Angle(Angle, Number)>(10, "*"),
    Bind<MultiplyAngle, Angle(Number, Angle)>(11, "*"),
    Bind<Divide>(12, "/"),
    Bind<GetTurn>(13, "AngleBetween"),
    Bind<Swapped<GetTurn, Direction, Direction>>(14, "AngleFrom"),
    Bind<Constant<1>, Angle()>(15, "UnitAngle"),
};

constexpr std::array DirectionRows = {
    Bind<Constant<UndefinedAngle>, Direction()>(0, "UndefinedDirection"),
    Bind<Constant<UndefinedAngle>, Direction()>(1, "UndefinedDirection"),
    BindConversion<Same<int>, Direction(Angle)>(2),
    Bind<&Line::GetDirection, Direction(Line)>(3, "Direction"),
    Bind<VectorDirection>(4, "Direction"),
    Bind<GetUncheckedDirection, Direction(Line)>(9, "UncheckedDirection"),
    Bind<&Segment::GetDirection, Direction(Segment)>(10, "Direction"),
    Bind<VectorDirection>(11, "Direction"),
};

} // namespace

CFunctionGroup GetAngleFunctions()
{
    static constexpr auto Rows = Join(AngleRows, DirectionRows);
    return Rows;
}

} // namespace Kestrel::Qel
