// A first look at a gray line, column by column: how dark its background is, and how much darker its text.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/LineImageInfo.h"

namespace Kestrel {

struct CColumnLevels {
    // Per column. The background is 255 where the image has no data.
    std::vector<std::uint8_t> background;
    std::vector<std::uint8_t> contrast;
    // Of the whole line, little affected by a single stain or rule.
    int lightestBackground = 0;
    int darkestBackground = 0;
    int typicalContrast = 0;
};

CColumnLevels EstimateGrayLineLevels(const CGrayImage& image, const CLineImageInfo& line);

} // namespace Kestrel
