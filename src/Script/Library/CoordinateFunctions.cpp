// Columns and rows. The two tables are alike but for their last codes.
#include "Script/Library/BindForCell.h"
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"

#include <cmath>

namespace Kestrel::Qel {

namespace {

// Selects the axis for the templates below. It works only while XCoordinate and YCoordinate are
// distinct types.
template <class Coordinate>
constexpr bool IsX = std::is_same_v<Coordinate, XCoordinate>;

// Reads the pair as it is, with no test for an undefined point. Code 14 offers this to scripts as
// the unchecked form, and vectors use it under the plain names.
template <class Coordinate, class Pair>
Coordinate Component(Pair pair)
{
    return IsX<Coordinate> ? pair.x : pair.y;
}

template <class Coordinate>
Coordinate OfPoint(Point point)
{
    // The check comes before the read, so an undefined point does not pass its coordinates on as
    // if they were real.
    point.CheckDefined();
    return Component<Coordinate>(point);
}

template <class Coordinate, int Sign>
Coordinate Move(Coordinate coordinate, Length distance)
{
    // The distance is rounded to a whole number before it is applied: from 10, a length of 2.6
    // leads to 13 with "+" and to 7 with "-". The sum is formed in 64 bits and then wrapped, so
    // 2147483647 plus 1 gives -2147483648 instead of undefined behaviour.
    return Wrap(std::int64_t{ coordinate } + Sign * distance.Round());
}

template <class Coordinate, auto Choose>
Coordinate OfEnds(Segment segment)
{
    // Both ends pass through OfPoint and its check. For a segment from (3, 9) to (7, 2), MaxX is 7
    // and MinY is 2.
    return Choose(OfPoint<Coordinate>(segment.first), OfPoint<Coordinate>(segment.second));
}

template <class Coordinate>
Coordinate FirstSide(Rect rect)
{
    return IsX<Coordinate> ? rect.left : rect.top;
}

template <class Coordinate>
Coordinate LastSide(Rect rect)
{
    return IsX<Coordinate> ? rect.right : rect.bottom;
}

template <class Coordinate>
Coordinate OfStick(const Stick& stick)
{
    // Halves round away from zero: 2.5 becomes 3 and -2.5 becomes -3.
    return Wrap(std::llround(IsX<Coordinate> ? stick.GetX() : stick.GetY()));
}

YCoordinate BaseLine(const CRecognizerImage& image)
{
    return image.GetMetricImage().BaseLine();
}

template <class C>
constexpr auto BindAxis()
{
    constexpr std::array Rows = {
        Bind<OfPoint<C>>(0, IsX<C> ? "X" : "Y"),
        Bind<Swapped<Move<C, 1>, Length, C>>(1, "+"),
        Bind<Move<C, 1>>(2, "+"),
        Bind<Move<C, -1>>(3, "-"),
        Bind<Component<C, Point>>(14, IsX<C> ? "UncheckedX" : "UncheckedY"),
        Bind<OfEnds<C, Greatest<C, C>>>(15, IsX<C> ? "MaxX" : "MaxY"),
        Bind<OfEnds<C, Least<C, C>>>(16, IsX<C> ? "MinX" : "MinY"),
        Bind<Component<C, Vector>>(17, IsX<C> ? "X" : "Y"),
        Bind<FirstSide<C>>(18, IsX<C> ? "Left" : "Top"),
        Bind<LastSide<C>>(19, IsX<C> ? "Right" : "Bottom"),
    };
    // The six rows from BindMinAndMax take codes 4 to 9, between the 3 and the 14 above. They are
    // appended at the end, so the rows do not stand in order of code.
    return Join(Rows, BindMinAndMax<C>(4));
}

// Code 20 occurs twice without a clash, since one row gives an XCoordinate and the other a
// YCoordinate.
constexpr std::array LastRows = {
    Bind<OfStick<XCoordinate>>(20, "X"),
    BindForCell<BaseLine>(20, "BaseLine"),
    Bind<BaseLine>(21, "BaseLine"),
    Bind<OfStick<YCoordinate>>(22, "Y"),
};

} // namespace

CFunctionGroup GetCoordinateFunctions()
{
    // Static storage keeps the joined rows alive after the return, which a group that refers to
    // them depends on.
    static constexpr auto Rows = Join(BindAxis<XCoordinate>(), BindAxis<YCoordinate>(), LastRows);
    return Rows;
}

} // namespace Kestrel::Qel
