// The sizes, bends and dents of contour parts. CW and CCW tell the turn of a hull or of the bottom of a notch.
#include "Images/Contours/PartProfile.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// The wrapper turns the measured deviation into a Number, which also places the row in the table
// of numbers and not among the lengths.
Number EllipseDeviation(const CConnectedContour& contour)
{
    return Number::FromDouble(contour.CalculateEllipseDeviation());
}

// Scripts name the point first, while the measurement is a member of the part, so binding the
// member directly would reverse the operands.
Length DistanceToPart(Point point, const CImageContourPart& part)
{
    return part.GetDistance(point);
}

Length PartLength(const CImageContourPart& part)
{
    // The length is made a fixed-point number explicitly, as a Length needs. DipWidth, NotchWidth
    // and ContourSize do the same.
    return CFixedNumber(part.GetLength());
}

// The width needs this wrapper for its conversion; the matching depth, "DipDepth", is bound
// without one.
Length DipWidth(const CSingleContourPart& part, Direction view)
{
    return CFixedNumber(GetDeepestDipWidth(part, view));
}

// The turn is a template argument, so it becomes part of the script name, as in "NotchDepthCW",
// and is not an operand that a script could compute.
template <Turn NotchTurn>
Length NotchDepth(const CSingleContourPart& part, Direction view)
{
    return GetDeepestNotchDepth(part, view, NotchTurn);
}

template <Turn NotchTurn>
Length NotchWidth(const CSingleContourPart& part, Direction view)
{
    return CFixedNumber(GetDeepestNotchWidth(part, view, NotchTurn));
}

template <Turn HullTurn>
Length HullDeviation(const CSingleContourPart& part)
{
    // Passes no tolerance. HullExcess calls the same function with one, and both are bound under
    // the same names, so a script chooses between them by giving one operand or two.
    return GetHullDeviation(part, HullTurn);
}

template <Turn HullTurn>
Length HullExcess(const CSingleContourPart& part, Length tolerance)
{
    return GetHullDeviation(part, HullTurn, tolerance);
}

// For a whole contour no turn is passed, so there is one "HullDeviation" and no CW or CCW pair.
// ContourHullExcess adds the tolerance.
Length ContourHullDeviation(const CConnectedContour& contour)
{
    return GetHullDeviation(contour);
}

Length ContourHullExcess(const CConnectedContour& contour, Length tolerance)
{
    return GetHullDeviation(contour, tolerance);
}

template <auto GetSize>
Length ContourSize(const CConnectedContour& contour)
{
    // GetSize is a member of CContour, not of the CConnectedContour that scripts hold, so the
    // inner contour is fetched and dereferenced first.
    return CFixedNumber(std::invoke(GetSize, *contour.GetContour()));
}

// These short names match the suffixes of the script names below; a row's template argument and
// its suffix have to agree.
constexpr Turn CW = Turn::Clockwise;
constexpr Turn CCW = Turn::CounterClockwise;

// The Length rows jump from 30 to 43 and so stay clear of codes 32 to 35, which ConstructFunctions
// uses for the constructs of Length. Where a function's C++ types do not tell the script types,
// the row states the signature.
constexpr CFunction Functions[] = {
    Bind<EllipseDeviation>(29, "EllipseDeviation"),
    Bind<GetChordArea>(35, "ChordArea"),

    Bind<DistanceToPart>(30, "Distance"),
    Bind<&CImageContourPart::GetStrokeWidth, Length(ContourPart)>(43, "StrokeWidth"),
    Bind<&CImageContourPart::GetExtent, Length(ContourPart, Direction)>(44, "Extent"),
    Bind<PartLength>(45, "Length"),
    Bind<GetDeepestDipDepth, Length(SingleContourPart, Direction)>(46, "DipDepth"),
    Bind<HullDeviation<CCW>>(47, "HullDeviationCCW"),
    Bind<HullDeviation<CW>>(48, "HullDeviationCW"),
    Bind<GetNegativeChordDeviation, Length(SingleContourPart)>(49, "LeftOfChord"),
    Bind<GetPositiveChordDeviation, Length(SingleContourPart)>(50, "RightOfChord"),
    Bind<DipWidth>(51, "DipWidth"),
    Bind<NotchDepth<CCW>>(52, "NotchDepthCCW"),
    Bind<NotchDepth<CW>>(53, "NotchDepthCW"),
    Bind<HullExcess<CCW>>(54, "HullDeviationCCW"),
    Bind<HullExcess<CW>>(55, "HullDeviationCW"),
    Bind<NotchWidth<CCW>>(56, "NotchWidthCCW"),
    Bind<NotchWidth<CW>>(57, "NotchWidthCW"),
    Bind<GetMeanX, Length(SingleContourPart)>(58, "MeanX"),
    Bind<GetMeanY, Length(SingleContourPart)>(59, "MeanY"),
    Bind<ContourSize<&CContour::GetHeight>>(60, "Height"),
    Bind<ContourSize<&CContour::GetWidth>>(61, "Width"),
    Bind<ContourHullDeviation>(62, "HullDeviation"),
    Bind<ContourHullExcess>(63, "HullDeviation"),
};

} // namespace

CFunctionGroup GetContourMeasureFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
