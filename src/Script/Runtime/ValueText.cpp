/*
 * Gives script values the text by which a person reads them. The overloads build on each other:
 * points are printed as vectors, lines and segments from their points, contour parts and images
 * from their rectangles, so a change to a basic format shows in all that use it. The overloads for
 * wide strings convert to UTF-8, and those for script objects pass on a text or name that the
 * object supplies.
 */
#include "Script/Runtime/Values.h"

#include "Graphemes/Results/VariantText.h"
#include "Platform/Vsk/Strings.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"

#include <Kestrel/Utf8.h>

namespace Kestrel::Qel {

namespace {

constexpr const char* UndefinedText = "Undefined";
constexpr const char* NullText = "Null";

} // namespace

std::string FormatValue(const String& text)
{
    return Vsk::ToUtf8(text);
}

std::string FormatValue(int value)
{
    return std::to_string(value);
}

std::string FormatValue(bool value)
{
    return value ? "true" : "false";
}

std::string FormatValue(double value)
{
    // At most six significant digits are kept, so 1234567 comes out as 1.23457e+06.
    return Vsk::Format("%g", value);
}

std::string FormatValue(CFixedNumber value)
{
    return FixedToString(value);
}

std::string FormatValue(Point point)
{
    // The difference of two points is a vector, so this calls the overload that prints (x, y).
    return point.IsDefined() ? FormatValue(point - Point()) : UndefinedText;
}

std::string FormatValue(Line line)
{
    if (!line.IsDefined())
        return UndefinedText;
    return "{ " + FormatValue(line.GetPoint()) + ", " + FormatValue(line.GetDirection()) + " }";
}

std::string FormatValue(Segment segment)
{
    return segment.IsDefined() ? FormatValue(segment.first) + " - " + FormatValue(segment.second) : UndefinedText;
}

std::string FormatValue(Vector vector)
{
    return Vsk::Format("(%d, %d)", vector.x, vector.y);
}

std::string FormatValue(Rect rect)
{
    // The left bound alone tells an undefined rectangle. It is tested before emptiness, so that
    // such a rectangle gets its own word even if its bounds are crossed as well.
    if (rect.left == Rect::Undefined().left)
        return UndefinedText;
    // The bounds are inclusive here: (5, 5) - (5, 5) is printed with its numbers and is not empty.
    if (rect.left > rect.right || rect.top > rect.bottom)
        return "Empty";
    return Vsk::Format("(%d, %d) - (%d, %d)", rect.left, rect.top, rect.right, rect.bottom);
}

std::string FormatValue(const ContourPixel& pixel)
{
    return pixel.IsDefined() ? FormatValue(pixel.GetPoint()) : UndefinedText;
}

std::string FormatValue(const ContourPart& part)
{
    if (!part)
        return NullText;
    // A part that exists but is no longer valid differs in the text from one that is missing.
    return part->IsValid() ? FormatValue(part->GetRect()) : UndefinedText;
}

std::string FormatValue(const RecognizerImage& image)
{
    // An empty image reads the same as a missing one.
    return image && !image->IsEmpty() ? FormatValue(image->GetImageRect()) : NullText;
}

std::string FormatValue(const Arc& arc)
{
    // The image is read without a null test of its own, so an arc that is not empty must have one.
    return arc.IsEmpty() ? UndefinedText : FormatValue(arc.image->GetImageRect());
}

std::string FormatValue(const Stick& stick)
{
    if (!stick.IsDefined())
        return UndefinedText;
    return Vsk::Format("{ A:%d, L:%.1f, W:%.1f, MW:%.1f, X:%.1f, Y:%.1f }", stick.angle, stick.length, stick.width,
                       stick.maxWidth, stick.x, stick.y);
}

std::string FormatValue(const StickExtractionParams& params)
{
    // The start and the direction are always given; what follows appears only where it is set, so
    // a short text means plain parameters.
    std::string text = FormatValue(params->startPoint) + ':' + FormatValue(params->direction);
    if (params->searchRange != 0)
        text += ", DIF=" + FormatValue(params->searchRange);
    // The marks keep the order of this list: with only keepFlag and startAtEnd set, the loop adds
    // ", W>H, END".
    for (const auto& [isSet, mark] : { std::pair(params->keepFlag, ", W>H"), std::pair(params->strictDensity, ", HF"),
                                       std::pair(params->startAtEnd, ", END"), std::pair(params->sideShift, ", SIDE") })
        text += isSet ? mark : "";
    // Tested for presence and not for its value, so a fixed length of zero would still be shown,
    // unlike a search range of zero.
    if (params->fixedLength)
        text += ", H=" + FormatValue(*params->fixedLength);
    if (params->fixedWidth)
        text += ", W=" + FormatValue(*params->fixedWidth);
    return text;
}

std::string FormatValue(const CRecVariant& variant)
{
    return GetDescription(variant);
}

std::string FormatValue(const CCalligraphAnalyzerContext& context)
{
    return FormatValue(context.GetStyleName());
}

std::string FormatValue(const CStructFirstLevelDecision& decision)
{
    return std::string(decision.GetStateText());
}

std::string FormatValue(const CStructPatternsProbableGraphemes& graphemes)
{
    return FormatValue(graphemes.GetGraphemes().ToString());
}

std::string FormatValue(const CDiffFeaturesVector& pair)
{
    return FormatValue(pair.GetFirstVariant()) + " - " + FormatValue(pair.GetSecondVariant());
}

} // namespace Kestrel::Qel
