// Places on the contours: along a part, at the end of a ray, or farthest in a direction.
#include "Images/Cell/CellProbes.h"
#include "Images/Contours/CellContours.h"
#include "Images/Contours/MultipleContourParts.h"
#include "Images/Contours/PartProfile.h"
#include "Script/Library/BindForCell.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// Value-initialises the pixel and takes no operands. Codes 0 and 1 both lead here, so scripts that
// use either get the same value.
ContourPixel UndefinedPixel()
{
    return {};
}

// Compares the addresses of the contours, not their shapes: two contours with identical outlines
// still count as different. Each pixel is dereferenced to its contour, so both need one.
Boolean IsOnSameContour(const ContourPixel& first, const ContourPixel& second)
{
    return &*first.GetContour() == &*second.GetContour();
}

template <int Sign>
ContourPixel MoveAlong(const ContourPixel& pixel, Integer steps)
{
    // Taking the remainder first drops whole laps and keeps the step smaller than the contour, so
    // multiplying by Sign cannot overflow. On a contour of 100 pixels, 250 steps become 50 for
    // Ahead and -50 for Behind. The pixel count must not be zero.
    return pixel.GetPixelAhead(Sign * (steps % pixel.GetContour()->GetPixelCount()));
}

// Takes the point before the part, for code 2. Code 9 has the same name and binds GetClosestPixel
// directly, with the part first, so both orders of operands give the same answer.
ContourPixel NearestPixelTo(Point point, const CImageContourPart& part)
{
    return part.GetClosestPixel(point);
}

// The turn is fixed when the row is bound, which leaves scripts only the part and the view to
// pass. Codes 18 and 19 differ in nothing else.
template <Turn NotchTurn>
ContourPixel NotchPixel(const CSingleContourPart& part, Direction view)
{
    return GetDeepestNotchPixel(part, view, NotchTurn);
}

// Puts a question about a part to the outlines of an image.
template <auto Question>
constexpr auto OfOutlines = [](const CRecognizerImage& image, const auto&... operands) {
    // The contours stand in as the object of the member function, so with GetRayHit a call on an
    // image, a point and a direction becomes GetRayHit(point, direction) on its top-level
    // contours. The result is returned by value, because the contours may be a temporary that ends
    // with this statement. Rows must spell out their signature, as a generic lambda has none to
    // deduce.
    return std::invoke(Question, GetTopLevelContours(*GetContourImage(image)), operands...);
};

using Part = CImageContourPart;
using Image = RecognizerImage;
using Pixel = ContourPixel;

// clang-format off
constexpr CFunction Functions[] = {
    Bind<UndefinedPixel>(0, "UndefinedPixel"),
    Bind<UndefinedPixel>(1, "UndefinedPixel"),
    Bind<MoveAlong<1>>(4, "Ahead"),
    Bind<MoveAlong<-1>>(5, "Behind"),
    Bind<IsOnSameContour>(4, "IsOnSameContour"),
    Bind<&Pixel::IsDefined>(73, "IsDefined"),

    // Of a part
    Bind<NearestPixelTo>(2, "NearestPixel"),
    Bind<&Part::GetClosestPixel>(9, "NearestPixel"),
    Bind<&Part::GetClosestPixelInDirection, Pixel(ContourPart, Point, Direction)>(10, "NearestPixelRunning"),
    Bind<&Part::GetRayHit, Pixel(ContourPart, Point, Direction)>(11, "RayHit"),
    Bind<&Part::GetClosestPixelInSector, Pixel(ContourPart, Point, Direction, Direction)>(12, "NearestPixel"),
    Bind<&Part::GetExtremePixel, Pixel(ContourPart, Direction)>(13, "ExtremePixel"),
    Bind<&Part::GetExtremePixelInRect, Pixel(ContourPart, Direction, Rect)>(14, "ExtremePixel"),
    Bind<&CSingleContourPart::GetStartPixel>(15, "StartPixel"),
    Bind<&CSingleContourPart::GetEndPixel>(16, "EndPixel"),
    Bind<GetPixelAt>(17, "PixelAt"),
    Bind<NotchPixel<Turn::CounterClockwise>>(18, "NotchPixelCCW"),
    Bind<NotchPixel<Turn::Clockwise>>(19, "NotchPixelCW"),

    // Of the cell
    BindForCell<FindContourPixelInDirection, Pixel(Image, Point, Direction)>(20, "RayExit"),
    BindForCell<FindNearestContourPixelInSector, Pixel(Image, Point, Direction, Direction)>(21, "NearestExit"),
    BindForCell<FindRayExitContourPixel>(22, "RayExit"),
    BindForCell<FindRayEntryContourPixel>(23, "RayEntry"),
    BindForCell<GetExtremeContourPixel, Pixel(Image, Direction)>(24, "ExtremePixel"),
    BindForCell<FindExtremeContourPoint, Pixel(Image, Rect, Direction)>(25, "ExtremePixel"),

    // Of an image
    Bind<OfOutlines<&Part::GetClosestPixel>, Pixel(Image, Point)>(26, "NearestPixel"),
    Bind<OfOutlines<&Part::GetRayHit>, Pixel(Image, Point, Direction)>(27, "RayHit"),
    Bind<OfOutlines<&Part::GetClosestPixelInSector>, Pixel(Image, Point, Direction, Direction)>(28, "NearestPixel"),
    Bind<FindRayExitContourPixel>(29, "RayExit"),
    Bind<FindRayEntryContourPixel>(30, "RayEntry"),
    Bind<GetExtremeContourPixel, Pixel(Image, Direction)>(31, "ExtremePixel"),
    Bind<FindExtremeContourPoint, Pixel(Image, Rect, Direction)>(32, "ExtremePixel"),
};
// clang-format on

} // namespace

// Codes are counted separately for each result type, so 4 can be both Ahead, which gives a pixel,
// and IsOnSameContour, which gives a Boolean. A new row needs a code that is free for its own
// result type.
CFunctionGroup GetContourPixelFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
