// Finds the stretches of a gray line that carry text, so that no threshold is ever fitted to empty paper.
#pragma once

#include "Images/LineImageInfo.h"
#include "Lines/Binarization/StripBinarizer.h"

namespace Kestrel {

struct CTextStrips {
    // From left to right.
    std::vector<CStrip> strips;
    // What the columns were held against: the line's own contrast, within limits.
    int contrast = 0;
    // The least that is taken for text on this background.
    int minContrast = 0;
    std::int64_t sumOfColumnContrasts = 0;
};

CTextStrips FindTextStrips(const CGrayImage& image, const CLineImageInfo& line);

} // namespace Kestrel
