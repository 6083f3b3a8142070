// Makes every script type complete, and shows values to a person who follows a script: as text, and over the cell.
#pragma once

#include "Images/Strokes/ImageArc.h"
#include "Images/Strokes/StickExtractor.h"
#include "Script/Runtime/Types.h"

namespace Kestrel {
class CDrawingView;
}

namespace Kestrel::Qel {

// In UTF-8. An undefined value is "Undefined", a missing image or contour part "Null".
std::string FormatValue(const String& text);
std::string FormatValue(int value);
std::string FormatValue(bool value);
std::string FormatValue(double value);
std::string FormatValue(CFixedNumber value);
std::string FormatValue(Point point);
std::string FormatValue(Line line);
std::string FormatValue(Segment segment);
std::string FormatValue(Vector vector);
std::string FormatValue(Rect rect);
std::string FormatValue(const ContourPixel& pixel);
std::string FormatValue(const ContourPart& part);
std::string FormatValue(const RecognizerImage& image);
std::string FormatValue(const Arc& arc);
std::string FormatValue(const Stick& stick);
std::string FormatValue(const StickExtractionParams& params);
std::string FormatValue(const CRecVariant& variant);
std::string FormatValue(const CCalligraphAnalyzerContext& context);
std::string FormatValue(const CStructFirstLevelDecision& decision);
std::string FormatValue(const CStructPatternsProbableGraphemes& graphemes);
std::string FormatValue(const CDiffFeaturesVector& pair);

template <class Object, class Tag>
std::string FormatValue(CBorrowed<Object, Tag> object)
{
    return FormatValue(*object);
}

// The other types have no drawing, nor has an undefined value. Colours are 0x00BBGGRR.
void DrawValue(CDrawingView& view, Point point, std::uint32_t color);
void DrawValue(CDrawingView& view, Line line, std::uint32_t color);
void DrawValue(CDrawingView& view, Segment segment, std::uint32_t color);
void DrawValue(CDrawingView& view, Rect rect, std::uint32_t color);
void DrawValue(CDrawingView& view, const ContourPixel& pixel, std::uint32_t color);
void DrawValue(CDrawingView& view, const ContourPart& part, std::uint32_t color);
void DrawValue(CDrawingView& view, const RecognizerImage& image, std::uint32_t color);
void DrawValue(CDrawingView& view, const Arc& arc, std::uint32_t color);
void DrawValue(CDrawingView& view, const Stick& stick, std::uint32_t color);

} // namespace Kestrel::Qel
