// Angles, which are turns, and directions, which are where something points.
#include "Images/Cell/CellProbes.h"
#include "Images/Contours/PartShape.h"
#include "Images/Strokes/ImageArc.h"
#include "Script/Library/BindForCell.h"
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// Neither of these two looks for the undefined direction.
Angle Add(int a, int b)
{
    // Operands may hold any int, so both are normalized before the sum; adding them raw could
    // overflow. Two normalized angles can still add up to a value outside the normalized range,
    // hence the outer call.
    return NormalizeAngle(NormalizeAngle(a) + NormalizeAngle(b));
}

// Serves all four "-" rows of two operands. Their script types differ, but in C++ they are all
// int, so the rows have to state their signatures.
Angle Subtract(int a, int b)
{
    // Normalizing comes before the minus sign because the most negative int has no positive
    // counterpart, and negating it would overflow. Add then normalizes the negated value once
    // more.
    return Add(a, -NormalizeAngle(b));
}

Angle Divide(Angle angle, Number divisor)
{
    // The quotient is formed as a Number and rounded once at the end, so the fraction takes part
    // in the rounding: 100 divided by 3 is 33.33, which gives 33.
    return NormalizeAngle(Number::Divide(Number(angle), divisor).Round());
}

Angle AngleBetween(Direction from, Direction to)
{
    // A Direction operand may lie outside the normalized range, for instance one that came from
    // Tangent, so both are reduced before their difference is taken.
    return GetAngleDifference(Reduced(from), Reduced(to));
}

// The Direction in this signature is what puts the rows "Direction" 4 and 11 into the table of
// directions without a stated signature.
Direction VectorDirection(Vector vector)
{
    return GetVectorAngle(vector);
}

// Along the contour. Like the normal, it is not normalized.
Direction Tangent(const CRecognizerImage& image, const ContourPixel& pixel)
{
    // A quarter turn back from the edge direction that the rows offer as "Normal". With a normal
    // of 30 the result is -60, and it stays negative until Add, Subtract or AngleBetween brings it
    // into range.
    return GetEdgeDirection(image, pixel) - 90;
}

// Course points to one of the arc's members mean, longSide or shortSide, so one template yields
// "Turn", "LongTurn" and "ShortTurn". StartOf and EndOf work the same way.
template <auto Course>
Angle TurnOf(const Arc& arc)
{
    return (arc.*Course).turn;
}

template <auto Course>
Direction StartOf(const Arc& arc)
{
    return (arc.*Course).firstDirection;
}

template <auto Course>
Direction EndOf(const Arc& arc)
{
    return (arc.*Course).secondDirection;
}

// Rows with the same name are overloads told apart by their operand types. A code has to be unique
// among the rows of one result type. Codes 16 to 19 are skipped here because ConstructFunctions
// gives them to the conditional, variable, call and sequence of Angle.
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
    Bind<AngleBetween>(13, "AngleBetween"),
    Bind<Swapped<AngleBetween, Direction, Direction>>(14, "AngleFrom"),
    Bind<Constant<1>, Angle()>(15, "UnitAngle"),
    Bind<&CRecognizerImage::SlantAngle, Angle(RecognizerImage)>(20, "Slant"),
    Bind<TurnOf<&Arc::mean>>(21, "Turn"),
    Bind<TurnOf<&Arc::longSide>>(22, "LongTurn"),
    Bind<TurnOf<&Arc::shortSide>>(23, "ShortTurn"),
};

// Codes 5 to 8 belong to the constructs of Direction in ConstructFunctions. Rows 13 and 14 ask of
// a context's cell what rows 15 and 16 ask of an image. The conversion in row 2 passes the int
// through unchanged, so a Direction made from an Angle is exactly as normalized as that Angle was.
constexpr std::array DirectionRows = {
    Bind<Constant<UndefinedAngle>, Direction()>(0, "UndefinedDirection"),
    Bind<Constant<UndefinedAngle>, Direction()>(1, "UndefinedDirection"),
    BindConversion<Same<int>, Direction(Angle)>(2),
    Bind<&Line::GetDirection, Direction(Line)>(3, "Direction"),
    Bind<VectorDirection>(4, "Direction"),
    Bind<&Line::GetUncheckedDirection, Direction(Line)>(9, "UncheckedDirection"),
    Bind<&Segment::GetDirection, Direction(Segment)>(10, "Direction"),
    Bind<VectorDirection>(11, "Direction"),
    Bind<GetRegressionAngle, Direction(SingleContourPart)>(12, "Direction"),
    BindForCell<GetEdgeDirection, Direction(RecognizerImage, ContourPixel)>(13, "Normal"),
    BindForCell<Tangent>(14, "Tangent"),
    Bind<GetEdgeDirection, Direction(RecognizerImage, ContourPixel)>(15, "Normal"),
    Bind<Tangent>(16, "Tangent"),
    Bind<StartOf<&Arc::mean>>(17, "StartDirection"),
    Bind<StartOf<&Arc::longSide>>(18, "LongStartDirection"),
    Bind<StartOf<&Arc::shortSide>>(19, "ShortStartDirection"),
    Bind<EndOf<&Arc::mean>>(20, "EndDirection"),
    Bind<EndOf<&Arc::longSide>>(21, "LongEndDirection"),
    Bind<EndOf<&Arc::shortSide>>(22, "ShortEndDirection"),
    Bind<&Stick::GetAngle, Direction(Stick)>(23, "Direction"),
};

} // namespace

CFunctionGroup GetAngleFunctions()
{
    // The joined table has static storage, so it is built once and outlives the call, like the
    // namespace-level tables of the other families.
    static constexpr auto Rows = Join(AngleRows, DirectionRows);
    return Rows;
}

} // namespace Kestrel::Qel
