// Directed segments.
#include "Images/Contours/PartShape.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"
#include "Script/Library/Shifts.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"

namespace Kestrel::Qel {

namespace {

// Both ends are set to the undefined point, so neither can be taken for a real position.
Segment MakeUndefined()
{
    return { Point::Undefined(), Point::Undefined() };
}

// The same shift on both ends keeps direction and length unless a coordinate wraps. Undefined ends
// are not tested for and move like any others.
Segment Move(Segment segment, Vector shift)
{
    return { Shift(segment.first, shift), Shift(segment.second, shift) };
}

// It starts on the part, although that is the second operand.
Segment FindClosestToContour(const CConnectedContour& contour, const CSingleContourPart& part)
{
    // The operands are swapped because FindClosestPoints takes the part first here, and the order
    // of its arguments decides at which of the two the segment starts.
    return FindClosestPoints(part, contour);
}

using Side = Segment (Rect::*)() const;

// The side is a template argument, not a parameter, so each instance is a plain function of the
// context that Bind can take. This one measures the contour rectangle.
template <Side GetSide>
Segment GetContourSide(CalligraphContext context)
{
    // The parentheses around the member access are needed, since a call binds tighter than the .*
    // operator.
    return (context->GetImage()->GetContourRect().*GetSide)();
}

// The counterpart for an image argument; it takes the side of the whole image rectangle, not of
// the contours.
template <Side GetSide>
Segment GetImageSide(const CRecognizerImage& image)
{
    return (image.GetImageRect().*GetSide)();
}

// FindClosestPoints serves several pairs of types, so its rows spell out the signature that each
// one means. The pair of contour and part has no row of that kind and goes through
// FindClosestToContour. Subtraction negates the vector and then shares Move with addition.
constexpr CFunction Functions[] = {
    Bind<[](Point start, Point end) {
        return Segment{ start, end };
    }>(0, "Segment"),
    Bind<MakeUndefined>(1, "UndefinedSegment"),
    Bind<MakeUndefined>(2, "UndefinedSegment"),
    Bind<[](Vector shift, Segment segment) { return Move(segment, shift); }>(3, "+"),
    Bind<Move>(4, "+"),
    Bind<[](Segment segment, Vector shift) { return Move(segment, Negate(shift)); }>(5, "-"),
    Bind<[](Segment segment) {
        // Only the direction changes: (1,2)-(5,6) becomes (5,6)-(1,2).
        return Segment{ segment.second, segment.first };
    }>(6, "Reversed"),
    Bind<FindClosestPoints, Segment(SingleContourPart, SingleContourPart)>(7, "ClosestSegment"),
    Bind<FindClosestPoints, Segment(SingleContourPart, ConnectedContour)>(8, "ClosestSegment"),
    Bind<FindClosestToContour>(9, "ClosestSegment"),
    Bind<FindClosestPoints, Segment(ConnectedContour, ConnectedContour)>(10, "ClosestSegment"),
    Bind<GetClosestSegmentBetweenParts>(11, "QuickClosestSegment"),
    Bind<&Segment::OrientTowards, Segment(Segment, Direction)>(13, "Oriented"),
    Bind<&Rect::GetLeftSide>(17, "LeftSide"),
    Bind<&Rect::GetRightSide>(18, "RightSide"),
    Bind<&Rect::GetTopSide>(19, "TopSide"),
    Bind<&Rect::GetBottomSide>(20, "BottomSide"),
    Bind<[](const CConnectedContour& of) { return of.GetContour()->GetFarthestPixels(); }>(21, "Diameter"),
    Bind<GetContourSide<&Rect::GetLeftSide>>(22, "LeftSide"),
    Bind<GetContourSide<&Rect::GetRightSide>>(23, "RightSide"),
    Bind<GetContourSide<&Rect::GetTopSide>>(24, "TopSide"),
    Bind<GetContourSide<&Rect::GetBottomSide>>(25, "BottomSide"),
    Bind<GetImageSide<&Rect::GetLeftSide>>(26, "LeftSide"),
    Bind<GetImageSide<&Rect::GetRightSide>>(27, "RightSide"),
    Bind<GetImageSide<&Rect::GetTopSide>>(28, "TopSide"),
    Bind<GetImageSide<&Rect::GetBottomSide>>(29, "BottomSide"),
};

} // namespace

CFunctionGroup GetSegmentFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
