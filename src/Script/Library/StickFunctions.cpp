// Straight strokes: how scripts ask for them, and what they read of one or two.
#include "Images/Cell/CellEditing.h"
#include "Images/Strokes/StickExtractor.h"
#include "Images/Strokes/StickRelations.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// Directions in degrees, used as template arguments below.
constexpr int Horizontal = 0;
constexpr int Vertical = 90;

Stick UndefinedStick()
{
    return {};
}

// With the axis fixed at compile time, each instance takes just an image and a point. Fields of
// the request that are not named keep their defaults, here and in the functions below.
template <int Axis>
Stick AxisStickThrough(const CRecognizerImage& image, Point point)
{
    return ExtractStick(image, { .startPoint = point, .direction = Axis });
}

// Unlike AxisStickThrough, this treats the point as an end of the stick, through startAtEnd, and
// turns sideShift off.
template <int Axis>
Stick AxisStickFrom(const CRecognizerImage& image, Point end)
{
    return ExtractStick(image, { .startPoint = end, .direction = Axis, .sideShift = false, .startAtEnd = true });
}

// The search range is left at its default; SearchedStickThrough is the same request with a range
// of the script's choosing.
Stick StickThrough(const CRecognizerImage& image, Point point, Direction direction)
{
    return ExtractStick(image, { .startPoint = point, .direction = direction });
}

Stick SearchedStickThrough(const CRecognizerImage& image, Point point, Direction direction, Angle range)
{
    return ExtractStick(image, { .startPoint = point, .direction = direction, .searchRange = range });
}

// The request holds its width as a double, so the script's fixed-point thickness is converted. The
// side shift is off, as in DenseStick.
Stick StickOfThickness(const CRecognizerImage& image, Point point, Direction direction, Angle range, Length thickness)
{
    return ExtractStick(image, { .startPoint = point,
                                 .direction = direction,
                                 .searchRange = range,
                                 .fixedWidth = ToDouble(thickness),
                                 .sideShift = false });
}

Stick DenseStick(const CRecognizerImage& image, Point point, Direction direction, Angle range)
{
    return ExtractStick(image, { .startPoint = point,
                                 .direction = direction,
                                 .searchRange = range,
                                 .sideShift = false,
                                 .strictDensity = true });
}

// Gives a script a request with only the point and direction filled in. The Set statements then
// change single fields, and the "Stick" row that takes parameters runs the extraction.
CStickExtractionParams StickParams(Point start, Direction direction)
{
    return { start, direction };
}

// The parameters come by reference, so the change reaches the object that the script holds. Field
// is a pointer to a member of CStickRequest, which therefore has to be CStickExtractionParams
// itself or a base of it.
template <auto Field, class Value>
void Set(CStickExtractionParams& params, Value value)
{
    if constexpr (std::is_base_of_v<CFixedNumber, Value>)
        params.*Field = ToDouble(value);
    else
        params.*Field = value;
}

// The stick is a copy, so only the image that it shares is changed for the script.
void ShearStickImage(const CRecognizerImage& sheared, Stick stick)
{
    ShearStick(sheared, stick);
}

Boolean IsUndefined(const Stick& stick)
{
    return !stick.IsDefined();
}

// Turns a measurement given as a floating-point number into the fixed-point Length that scripts
// use, so one template serves all four size rows.
template <auto GetSize>
Length Size(const Stick& stick)
{
    return CFixedNumber::FromDouble((stick.*GetSize)());
}

// A number may occur twice when the results differ in type: 0 is both "UndefinedStick" and
// "StickParams", and 9 is both "StickOfThickness" and "Image". A new row should not repeat a
// number within one result type.
constexpr CFunction Functions[] = {
    Bind<UndefinedStick>(0, "UndefinedStick"),
    Bind<UndefinedStick>(1, "UndefinedStick"),
    Bind<AxisStickThrough<Vertical>>(3, "VerticalStickThrough"),
    Bind<AxisStickThrough<Horizontal>>(4, "HorizontalStickThrough"),
    Bind<AxisStickFrom<Vertical>>(5, "VerticalStickFrom"),
    Bind<AxisStickFrom<Horizontal>>(6, "HorizontalStickFrom"),
    Bind<SearchedStickThrough>(7, "StickThrough"),
    Bind<StickThrough>(8, "StickThrough"),
    Bind<StickOfThickness>(9, "StickOfThickness"),
    Bind<DenseStick>(10, "DenseStick"),
    Bind<ExtractStick, Stick(RecognizerImage, StickExtractionParams)>(11, "Stick"),
    Bind<StickParams>(0, "StickParams"),
    Bind<&Stick::GetImage>(9, "Image"),

    // Statements
    Bind<ShearStickImage>(126, "ShearStickImage"),
    Bind<Set<&CStickRequest::searchRange, Angle>>(136, "SetSearchRange"),
    Bind<Set<&CStickRequest::startAtEnd, Boolean>>(137, "SetMustEndAtPoint"),
    Bind<Set<&CStickRequest::sideShift, Boolean>>(138, "SetMustContainPoint"),
    Bind<Set<&CStickRequest::keepFlag, Boolean>>(139, "SetKeepFlag"),
    Bind<Set<&CStickRequest::strictDensity, Boolean>>(140, "SetStrictDensity"),
    Bind<Set<&CStickRequest::fixedWidth, Length>>(141, "SetThickness"),
    Bind<Set<&CStickRequest::fixedLength, Length>>(142, "SetLength"),
    Bind<Set<&CStickRequest::extentRatio, Number>>(143, "SetExtentRatio"),
    Bind<Set<&CStickRequest::crossRatio, Number>>(144, "SetCrossRatio"),

    // Conditions
    Bind<IsUndefined>(96, "IsUndefined"),
    Bind<&Stick::IsDefined>(97, "IsDefined"),
    Bind<&Stick::IsDefined>(98, "IsDefined"),
    Bind<&Stick::IsDefined>(99, "IsDefined"),

    // Numbers
    Bind<GetSticksBothUncoveredScore>(24, "CrossScore"),
    Bind<GetSticksBothCoveredScore>(25, "CornerScore"),
    Bind<GetFirstStickUncoveredScore>(26, "TeeScore"),
    Bind<GetSticksPixelOverlap>(27, "OverlapScore"),
    Bind<GetSticksDisjointScore>(28, "ApartScore"),

    // Lengths
    Bind<Size<&Stick::GetBoxWidth>>(89, "Thickness"),
    Bind<Size<&Stick::GetWidth>>(90, "Width"),
    Bind<Size<&Stick::GetMaxWidth>>(91, "MaxWidth"),
    Bind<Size<&Stick::GetLength>>(92, "Length"),
};

} // namespace

CFunctionGroup GetStickFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
