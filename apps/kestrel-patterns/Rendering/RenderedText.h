// Text set in a typeface, printed and scanned, together with the truth about where everything is.
//
//     const CRenderedText page = RenderText(CTypeface("LiberationSerif-Regular.ttf"), U"First line\nSecond line",
//                                           { .pointSize = 10 }, TypicalScan(1));
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Rendering/InkImage.h"
#include "Rendering/Typeface.h"

#include <string_view>

namespace Kestrel {

struct CTypesetting {
    float pointSize = 12;
    int resolution = 300;
    float tracking = 0;    // extra room after each letter, in x-heights; a negative one makes letters touch
    float lineSpacing = 3; // from base line to base line, in x-heights
    float inkSpread = 0;   // pixels that strokes gain in width
    float skew = 0;        // radians, counter-clockwise
    float dotSize = 0;     // if not 0, letters are struck as dots of this size; see ToDotMatrix
    int margin = 20;       // pixels
};

struct CRenderedLetter {
    char32_t character = 0;
    CRect box; // of the outline; the scan may be a pixel off
};

struct CRenderedLine {
    CRect box;
    int baseLine = 0; // the first row below the letters, at the start of the line
    int xHeight = 0;
    std::vector<CRenderedLetter> letters; // without the spaces
};

struct CRenderedText {
    CRLEImage image;
    std::vector<CRenderedLine> lines;
};

// Lines are separated by '\n'. Throws for a character that the typeface lacks.
CRenderedText RenderText(const CTypeface& typeface, std::u32string_view text, const CTypesetting& typesetting = {},
                         const CDegradation& degradation = {});
// A short text as one character cell, with the metrics of the line that it would stand in.
CMetricImage RenderCell(const CTypeface& typeface, std::u32string_view text, const CTypesetting& typesetting = {},
                        const CDegradation& degradation = {});

} // namespace Kestrel
