// The cell and the images that scripts make of it: copies, edits, and measures of their ink.
#include "Images/Cell/CellProbes.h"
#include "Images/Contours/CellContours.h"
#include "Script/Library/BindForCell.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// Reads xHeight from the metric image, so this is not the height in pixels that Height returns.
Length LineHeight(const CRecognizerImage& image)
{
    return CFixedNumber(image.GetMetricImage().xHeight);
}

Length Height(const CRecognizerImage& image)
{
    return CFixedNumber(image.GetImage().Height());
}

Length Width(const CRecognizerImage& image)
{
    return CFixedNumber(image.GetImage().Width());
}

// The width comes from the contour image, not from a count of pixels here. Codes 65, 66 and 74
// share this body.
Length StrokeWidth(const CRecognizerImage& image)
{
    return GetContourImage(image)->GetStrokeWidth();
}

void Cut(CRecognizerImage& image, const Line& line, Direction removed, Length halfWidth)
{
    // CutByLine takes the half width as a floating-point number, so the fixed-point length is
    // converted here. The cut is made in the image passed in.
    CutByLine(image, line, removed, ToDouble(halfWidth));
}

// The image adds the angles up, which must not overflow.
void Shear(CRecognizerImage& image, Angle angle)
{
    // Whole turns drop out: 725 degrees shears by 5.
    ShearByAngle(image, NormalizeAngle(angle));
}

void Unshear(CRecognizerImage& image)
{
    // One shear by the opposite of the accumulated slant undoes the earlier ones together: after
    // shears of 10 and 5 the image is sheared by -15.
    ShearByAngle(image, -image.SlantAngle());
}

// Changes a setting of the image and does not call ShearByAngle itself, so a script has to run it
// before the shear it is meant for.
void ShearColumns(CRecognizerImage& image)
{
    image.SetShearsRows(false);
}

using Image = RecognizerImage;

// Many measures stand twice, bound with BindForCell for the cell and with Bind for an image
// operand: Height is 71 for the cell and 78 for an image. A change to such a body therefore
// reaches both rows. The statements edit the image they are given, so a script that still needs
// the original has to take a Copy first. Code 80 serves both IsBlack and StrokeWidth, as one gives
// a Boolean and the other a Length.
constexpr CFunction Functions[] = {
    Bind<IntersectImages>(0, "Intersection"),
    Bind<SubtractImages>(1, "Difference"),
    BindConversion<&CCalligraphAnalyzerContext::GetImage>(3),
    Bind<&CRecognizerImage::Clone>(4, "Copy"),

    // Statements
    Bind<DrawThickLine, Statement(Image, Segment, Length)>(115, "Draw"),
    Bind<EraseRect>(116, "Erase"),
    Bind<PaintRect>(117, "Fill"),
    Bind<CropToRect>(118, "Crop"),
    Bind<EraseInsideContour>(119, "Erase"),
    Bind<PaintInsideContour>(120, "Fill"),
    Bind<KeepInsideContour>(121, "Crop"),
    Bind<Cut>(122, "Cut"),
    Bind<Shear>(123, "Shear"),
    Bind<Unshear>(124, "Unshear"),
    Bind<ShearColumns>(125, "ShearColumns"),

    // Conditions
    BindForCell<IsBlackPixel>(80, "IsBlack"),
    Bind<&CRecognizerImage::IsEmpty>(88, "IsEmpty"),
    Bind<IsBlackPixel>(89, "IsBlack"),
    Bind<HasNoContourLargerThanFifth>(90, "HasOnlySpecks"),

    // Numbers
    BindForCell<GetBlackDensity>(38, "Density"),
    Bind<GetBlackDensity>(39, "Density"),

    // Lengths
    BindForCell<LineHeight>(64, "LineHeight"),
    BindForCell<StrokeWidth>(65, "StrokeWidth"),
    BindForCell<StrokeWidth>(66, "StrokeWidth"),
    BindForCell<GetStrokeWidthAtPixel, Length(Image, ContourPixel)>(67, "StrokeWidth"),
    BindForCell<GetStrokeWidthInRect, Length(Image, Rect)>(68, "StrokeWidth"),
    BindForCell<GetBlackCenterY, Length(Image, Rect)>(69, "MeanY"),
    BindForCell<GetBlackCenterX, Length(Image, Rect)>(70, "MeanX"),
    BindForCell<Height>(71, "Height"),
    BindForCell<Width>(72, "Width"),
    Bind<LineHeight>(73, "LineHeight"),
    Bind<StrokeWidth>(74, "StrokeWidth"),
    Bind<GetStrokeWidthInRect, Length(Image, Rect)>(75, "StrokeWidth"),
    Bind<GetBlackCenterY, Length(Image, Rect)>(76, "MeanY"),
    Bind<GetBlackCenterX, Length(Image, Rect)>(77, "MeanX"),
    Bind<Height>(78, "Height"),
    Bind<Width>(79, "Width"),
    Bind<GetStrokeWidthAtPixel, Length(Image, ContourPixel)>(80, "StrokeWidth"),
};

} // namespace

CFunctionGroup GetImageFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
