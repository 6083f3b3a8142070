// Numbers and lengths: their arithmetic, and the measures of points, lines, segments and rectangles.
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// These serve lengths too; the rows tell the two apart.

Number FromInteger(Integer whole)
{
    return Number(whole);
}

Number Abs(Number value)
{
    // The raw value carries the sign, so it can be tested without making a Number for zero.
    return value.Raw() >= 0 ? value : -value;
}

Number Negate(Number value)
{
    return -value;
}

Number Add(Number a, Number b)
{
    return a + b;
}

Number Subtract(Number a, Number b)
{
    return a - b;
}

// An Integer factor goes to the operator as it is, without being made into a Number here.
template <class Factor>
Number Multiply(Number value, Factor factor)
{
    return value * factor;
}

template <class Dividend, class Divisor>
Number Divide(Dividend dividend, Divisor divisor)
{
    // Both operands become Numbers first, so they have to fit into one. DivideByLength below is
    // for dividends that may not.
    return Number::Divide(Number(dividend), Number(divisor));
}

// The dividend may be larger than a Number can be.
Length DivideByLength(Integer dividend, Length divisor)
{
    // Has to come first, because a floating-point division by zero would give infinity instead of
    // stopping the script.
    CheckInterpreterArgument(divisor.Raw() != 0, "Division by zero.");
    // Dividing the raw value by Number::One gives the real length: with a divisor of 0.5, a
    // dividend of 3 gives 6. Only the quotient has to fit into a Number.
    return Number::FromDouble(dividend / (static_cast<double>(divisor.Raw()) / Number::One));
}

// The parameter counts raw units, not wholes: Number::One gives the value 1.
template <int Raw>
Number FixedConstant()
{
    return Number::FromRaw(Raw);
}

Number Sine(Angle angle)
{
    // GetSine already gives raw units, so FromRaw takes them as they are; the Number constructor
    // would scale them a second time. Normalising lets a script pass any angle.
    return Number::FromRaw(GetSine(NormalizeAngle(angle)));
}

Number Cosine(Angle angle)
{
    return Number::FromRaw(GetCosine(NormalizeAngle(angle)));
}

// Of the point's projection: 0 at the first end and 1 at the second.
Number PositionOnSegment(Point point, Segment segment)
{
    point.CheckDefined();
    const int direction = segment.GetDirection();
    // At the first end the offset has no length and so no angle to calculate with. The answer
    // there is 0.
    if (point == segment.first)
        return {};
    const Vector offset = point - segment.first;
    // The cosine of the angle between the offset and the segment turns the offset's length into
    // its share along the segment.
    const int cosine = GetCosine(NormalizeAngle(GetVectorAngle(offset) - direction));
    // The cosine is scaled by Number::One, so dividing by that brings the projection back to whole
    // pixels.
    const int projection = Vsk::RoundDivideAwayFromZero(cosine * GetVectorLength(offset), Number::One);
    // The cast is needed because a division of integers would drop the fraction. On a segment from
    // (0, 0) to (10, 0), the point (5, 0) gives 0.5. The result is not limited to the segment:
    // (15, 0) gives 1.5 and (-5, 0) gives -0.5.
    return Number::FromDouble(static_cast<double>(projection) / GetSegmentLength(segment));
}

Length VectorLength(Vector vector)
{
    return Number(GetVectorLength(vector));
}

// Uses GetSegmentLength, while the row called "Length" for a segment binds Segment::GetLength, so
// the two may differ.
Length RoughLength(Segment segment)
{
    return Number(GetSegmentLength(segment));
}

Length SignedDistanceToLine(Point point, Line line)
{
    return line.GetSignedDistance(point);
}

Length DistanceToSegment(Point point, Segment segment)
{
    return segment.GetDistance(point);
}

Length SignedDistanceToSegment(Point point, Segment segment)
{
    const Number distance = segment.GetDistance(point);
    // The sign comes from the side on which the point lies, and the order of the ends passed here
    // fixes which side is negative. A distance of zero skips the test and stays zero.
    const bool isNegative = distance.Raw() != 0 && GetPerpendicularDeviation(segment.second, segment.first, point) < 0;
    return isNegative ? -distance : distance;
}

Length DistanceBetweenSegments(Segment one, Segment other)
{
    CheckInterpreterArgument(one.IsDefined() && other.IsDefined(), "Point is undefined.");
    // A segment whose ends coincide is a point and has no direction, so it is measured as a point
    // against the other segment. If both are points, this branch handles them, and
    // GetSegmentsDistance gets only segments with two different ends.
    if (one.first == one.second)
        return other.GetDistance(one.first);
    if (other.first == other.second)
        return one.GetDistance(other.first);
    return Number(GetSegmentsDistance(one, other));
}

// Between the centres of the outermost pixels.
Length Width(Rect rect)
{
    // Sides at 10 and 19 give 9, although ten columns are covered.
    return Number(rect.right - rect.left);
}

Length Height(Rect rect)
{
    return Number(rect.bottom - rect.top);
}

Length Diagonal(Rect rect)
{
    // Uses the same differences as Width and Height: 3 across and 4 down give 5.
    return VectorLength({ rect.right - rect.left, rect.bottom - rect.top });
}

constexpr std::array NumberRows = {
    Bind<FixedConstant<460>>(0, "NumberConstant"),
    BindConversion<FromInteger>(1),
    Bind<Abs>(2, "Abs"),
    Bind<Add>(3, "+"),
    Bind<Subtract>(4, "-"),
    Bind<Negate>(5, "-"),
    Bind<Swapped<Multiply<Integer>, Integer, Number>>(6, "*"),
    Bind<Multiply<Integer>>(7, "*"),
    Bind<Multiply<Number>>(8, "*"),
    Bind<Divide<Number, Number>>(9, "/"),
    Bind<Divide<Integer, Number>>(10, "/"),
    Bind<Number::FromRatio>(11, "/"),
    Bind<Divide<Number, Integer>>(12, "/"),
    Bind<Divide<int, int>, Number(Angle, Angle)>(13, "/"),
    Bind<Number::Divide, Number(Length, Length)>(14, "/"),
    Bind<PositionOnSegment>(21, "PositionOn"),
    Bind<Sine>(22, "Sine"),
    Bind<Cosine>(23, "Cosine"),
};

// The signatures make these rows lengths even where the body is shared with Number. Above
// exchanges its operands because rows are counted downwards: for rows 10 and 30, Above gives 20
// and Below gives -20. LeftOf and RightOf mirror each other in the same way.
constexpr std::array LengthRows = {
    Bind<FixedConstant<Number::One>, Length()>(0, "UnitLength"),
    Bind<Abs, Length(Length)>(1, "Abs"),
    Bind<VectorLength>(2, "Length"),
    Bind<RoughLength>(3, "RoughLength"),
    Bind<Add, Length(Length, Length)>(4, "+"),
    Bind<Subtract, Length(Length, Length)>(5, "-"),
    Bind<Number::FromDifference, Length(XCoordinate, XCoordinate)>(6, "-"),
    Bind<Number::FromDifference, Length(YCoordinate, YCoordinate)>(7, "-"),
    Bind<Negate, Length(Length)>(8, "-"),
    Bind<Multiply<Integer>, Length(Length, Integer)>(9, "*"),
    Bind<Swapped<Multiply<Integer>, Integer, Number>, Length(Integer, Length)>(10, "*"),
    Bind<Multiply<Number>, Length(Length, Number)>(11, "*"),
    Bind<Multiply<Number>, Length(Number, Length)>(12, "*"),
    Bind<Number::Divide, Length(Length, Number)>(13, "/"),
    Bind<Swapped<Number::FromDifference, int, int>, Length(YCoordinate, YCoordinate)>(20, "Above"),
    Bind<Number::FromDifference, Length(YCoordinate, YCoordinate)>(21, "Below"),
    Bind<Swapped<Number::FromDifference, int, int>, Length(XCoordinate, XCoordinate)>(22, "LeftOf"),
    Bind<Number::FromDifference, Length(XCoordinate, XCoordinate)>(23, "RightOf"),
    Bind<&Point::GetDistance, Length(Point, Point)>(24, "Distance"),
    Bind<SignedDistanceToLine>(25, "SignedDistance"),
    Bind<SignedDistanceToSegment>(26, "SignedDistance"),
    Bind<DistanceToSegment>(27, "Distance"),
    Bind<DistanceBetweenSegments>(28, "Distance"),
    Bind<FixedConstant<Number::One>, Length()>(29, "UnitLength"),
    Bind<DivideByLength>(31, "/"),
    Bind<&Segment::GetWidth, Length(Segment)>(36, "Width"),
    Bind<&Segment::GetHeight, Length(Segment)>(37, "Height"),
    Bind<&Segment::GetLength, Length(Segment)>(38, "Length"),
    Bind<VectorLength>(39, "Length"),
    Bind<Width>(40, "Width"),
    Bind<Height>(41, "Height"),
    Bind<Diagonal>(42, "Diagonal"),
};

} // namespace

CFunctionGroup GetNumberFunctions()
{
    // The two runs of Min and Max fill the gaps in the lists: 15 to 20 for Number and 14 to 19 for
    // Length. The tables are separate, so equal codes do not clash.
    static constexpr auto Rows = Join(NumberRows, BindMinAndMax<Number>(15), LengthRows, BindMinAndMax<Length>(14));
    return Rows;
}

} // namespace Kestrel::Qel
