// Points. Their arithmetic wraps at 16 bits, and moves the undefined point like any other.
#include "Images/Cell/CellProbes.h"
#include "Images/Contours/SingleContourPart.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"
#include "Script/Library/Shifts.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"

namespace Kestrel::Qel {

namespace {

// The undefined segment is caught before its ends are compared, so the coordinates that stand for
// "undefined" never take part in the choice.
Point GetRightPoint(Segment segment)
{
    if (!segment.IsDefined())
        return Point::Undefined();
    // With equal x, as in a vertical segment, the strict comparison picks the second end:
    // (5,1)-(5,9) gives (5,9).
    return segment.first.x > segment.second.x ? segment.first : segment.second;
}

// Unwraps the image that the context holds, so a script can pass its context where row 30 wants an
// image.
Point GetCentreOfGravity(CalligraphContext context, Rect rect)
{
    return GetBlackCenter(*context->GetImage(), rect);
}

// Rows that share a name are overloads, told apart by their arguments. The "+" with the vector
// first only swaps its operands, so both orders go through Shift. Shift keeps the low 16 bits of
// each component, so a shift of 65537 moves by 1. The "-" negates the vector first and then takes
// the same path.
constexpr CFunction Functions[] = {
    Bind<[](XCoordinate x, YCoordinate y) { return Point(x, y); }>(0, "Point"),
    Bind<&Point::Undefined>(1, "UndefinedPoint"),
    Bind<&Point::Undefined>(2, "UndefinedPoint"),
    Bind<&ContourPixel::GetPoint>(3, "Point"),
    Bind<[](Vector shift, Point point) { return Shift(point, shift); }>(4, "+"),
    Bind<Shift>(5, "+"),
    Bind<[](Point point, Vector shift) { return Shift(point, Negate(shift)); }>(6, "-"),
    Bind<&Line::GetPoint>(11, "Start"),
    Bind<[](Segment segment) { return segment.first; }>(12, "Start"),
    Bind<[](Segment segment) { return segment.second; }>(13, "End"),
    Bind<&Segment::GetMiddlePoint>(14, "Middle"),
    Bind<GetRightPoint>(15, "RightEnd"),
    Bind<&Segment::GetLeftPoint>(16, "LeftEnd"),
    Bind<&Segment::GetTopPoint>(17, "TopEnd"),
    Bind<&Segment::GetBottomPoint>(18, "BottomEnd"),
    Bind<&Segment::GetPointAt>(19, "At"),
    Bind<[](Rect rect) { return Point(rect.left, rect.top); }>(20, "TopLeft"),
    Bind<[](Rect rect) { return Point(rect.right, rect.top); }>(21, "TopRight"),
    Bind<[](Rect rect) { return Point(rect.left, rect.bottom); }>(22, "BottomLeft"),
    Bind<[](Rect rect) { return Point(rect.right, rect.bottom); }>(23, "BottomRight"),
    Bind<&Rect::GetCenter>(24, "Centre"),
    Bind<&Rect::GetPointAt>(25, "At"),
    BindConversion<&ContourPixel::GetPoint>(26),
    Bind<[](const CSingleContourPart& part) { return part.GetStartPixel().GetPoint(); }>(27, "StartPoint"),
    Bind<[](const CSingleContourPart& part) { return part.GetEndPixel().GetPoint(); }>(28, "EndPoint"),
    Bind<GetCentreOfGravity>(29, "CentreOfGravity"),
    Bind<GetBlackCenter>(30, "CentreOfGravity"),
    Bind<&CRecognizerImage::ShearPoint>(31, "Sheared"),
};

} // namespace

// The table has static storage, so the group stays valid after the return even if it only refers
// to the rows.
CFunctionGroup GetPointFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
