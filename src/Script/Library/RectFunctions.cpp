// Rectangles, which include all four of their sides.
#include "Images/Contours/SingleContourPart.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"
#include "Script/Library/Shifts.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"

namespace Kestrel::Qel {

namespace {

// Both corners get the same shift, so the size is kept as long as no coordinate wraps: left 10 and
// right 20 moved by 5 become 15 and 25. With right at 32767, a shift of 1 takes it to -32768, to
// the left of the left side.
Rect Move(Rect rect, Vector shift)
{
    const Point topLeft = Shift({ rect.left, rect.top }, shift);
    const Point bottomRight = Shift({ rect.right, rect.bottom }, shift);
    return { topLeft.x, topLeft.y, bottomRight.x, bottomRight.y };
}

// The bounds come as x, y, x, y, and each is turned into Number because FromFixedBounds takes all
// four in that form.
Rect FromBounds(XCoordinate left, YCoordinate top, XCoordinate right, YCoordinate bottom)
{
    return Rect::FromFixedBounds(Number(left), Number(top), Number(right), Number(bottom));
}

// Where a signature follows the function, it states the types for that row. "Around" with one
// length uses it on both axes, so a half of 5 equals 5 and 5. The unions of three and four fold
// from the left. "Rect" of a context is the contour rectangle of its image, while "Rect" of an
// image is its image rectangle, so the two need not agree.
constexpr CFunction Functions[] = {
    Bind<&Rect::FromCorners>(0, "Rect"),
    Bind<&Rect::AroundPoint, Rect(Point, Length, Length, Length, Length)>(1, "Around"),
    Bind<&Rect::AroundPointSymmetric, Rect(Point, Length, Length)>(2, "Around"),
    Bind<[](Point at, Length half) { return Rect::AroundPointSymmetric(at, half, half); }>(3, "Around"),
    Bind<FromBounds>(4, "Rect"),
    Bind<&Segment::GetBoundingRect>(5, "Rect"),
    Bind<[](Vector shift, Rect rect) { return Move(rect, shift); }>(6, "+"),
    Bind<Move>(7, "+"),
    Bind<[](Rect rect, Vector shift) { return Move(rect, Negate(shift)); }>(8, "-"),
    Bind<&Rect::Union>(9, "Union"),
    Bind<[](Rect a, Rect b, Rect c) { return a.Union(b).Union(c); }>(10, "Union"),
    Bind<[](Rect a, Rect b, Rect c, Rect d) { return a.Union(b).Union(c).Union(d); }>(11, "Union"),
    Bind<&Rect::FromPoint>(13, "Rect"),
    Bind<&Segment::GetBoundingRect>(14, "Rect"),
    Bind<&Rect::GetSubRect>(15, "Window"),
    Bind<&Rect::GetLeftHalf>(16, "LeftHalf"),
    Bind<&Rect::GetRightHalf>(17, "RightHalf"),
    Bind<&Rect::GetTopHalf>(18, "TopHalf"),
    Bind<&Rect::GetBottomHalf>(19, "BottomHalf"),
    Bind<&CImageContourPart::GetRect>(23, "Rect"),
    Bind<&CConnectedContour::GetPixelRect, Rect(ConnectedContour)>(24, "PixelRect"),
    Bind<[](CalligraphContext context) { return context->GetImage()->GetContourRect(); }>(25, "Rect"),
    Bind<&CRecognizerImage::GetImageRect>(26, "Rect"),
};

} // namespace

CFunctionGroup GetRectFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
