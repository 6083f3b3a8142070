// Bent strokes: how scripts cut them out, and their ends, sides and sizes.
#include "Images/Strokes/ImageArc.h"
#include "Script/Library/Bind.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

// A constructor has no address to bind, so this function and the next wrap the two ways of
// building an arc. Their parameter types then give the rows their operands.
Arc ArcOfPart(const CRecognizerImage& image, const CSingleContourPart& side)
{
    return { image, side };
}

// The overload of "Arc" with three operands; the extra set of contour parts goes to the
// constructor as bounds.
Arc BoundedArc(const CRecognizerImage& image, const CSingleContourPart& side, const CMultipleContourParts& bounds)
{
    return { image, side, bounds };
}

Arc UndefinedArc()
{
    return {};
}

// The opposite of IsEmpty, which is bound directly as "IsUndefined". "IsMeasured" reads another
// member, isValid, so the two questions are separate.
Boolean IsDefined(const Arc& arc)
{
    return !arc.IsEmpty();
}

// Side selects shortSide or longSide; the result is the contour part stored in that course, not a
// new measurement.
template <auto Side>
SingleContourPart PartOf(const Arc& arc)
{
    return (arc.*Side).part;
}

// Follows the members from the arc down to a size.
template <auto... Members>
Length Size(const Arc& arc)
{
    // A left fold over the member pointers. Size<&Arc::mean, &Course::length> becomes
    // (arc.*mean).*length, that is arc.mean.length, while Size<&Arc::clearance> is just
    // arc.clearance. The inner parentheses are part of the fold syntax and must stay.
    return CFixedNumber::FromDouble((arc.*....*Members));
}

using Course = Arc::CCourse;

// Code 8 appears twice without a clash, since "Image" and "ShortSide" have different result types
// and so lie in different tables. Rows that bind a data member state their signature, because
// Deduce covers functions and member functions but not data members.
constexpr CFunction Functions[] = {
    Bind<ArcOfPart>(0, "Arc"),
    Bind<BoundedArc>(1, "Arc"),
    Bind<UndefinedArc>(2, "UndefinedArc"),
    Bind<UndefinedArc>(3, "UndefinedArc"),

    Bind<&Arc::image, RecognizerImage(Arc)>(8, "Image"),
    Bind<&Arc::firstPixel, ContourPixel(Arc)>(33, "StartPixel"),
    Bind<&Arc::secondPixel, ContourPixel(Arc)>(34, "EndPixel"),
    Bind<PartOf<&Arc::shortSide>>(8, "ShortSide"),
    Bind<PartOf<&Arc::longSide>>(9, "LongSide"),

    // Conditions
    Bind<&Arc::IsEmpty>(91, "IsUndefined"),
    Bind<IsDefined>(92, "IsDefined"),
    Bind<&Arc::IsEmpty>(93, "IsUndefined"),
    Bind<IsDefined>(94, "IsDefined"),
    Bind<&Arc::isValid, Boolean(Arc)>(95, "IsMeasured"),

    // Lengths
    Bind<Size<&Arc::clearance>>(81, "Width"),
    Bind<Size<&Arc::greatestClearance>>(82, "MaxWidth"),
    Bind<Size<&Arc::mean, &Course::length>>(83, "Length"),
    Bind<Size<&Arc::shortSide, &Course::length>>(84, "ShortLength"),
    Bind<Size<&Arc::longSide, &Course::length>>(85, "LongLength"),
    Bind<Size<&Arc::mean, &Course::radius>>(86, "Radius"),
    Bind<Size<&Arc::shortSide, &Course::radius>>(87, "ShortRadius"),
    Bind<Size<&Arc::longSide, &Course::radius>>(88, "LongRadius"),
};

} // namespace

CFunctionGroup GetArcFunctions()
{
    return Functions;
}

} // namespace Kestrel::Qel
