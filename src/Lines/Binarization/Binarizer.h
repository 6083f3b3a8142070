// Finds the thresholds of the gray image of a line, column by column.
#pragma once

#include "Images/LineImageInfo.h"
#include "Lines/Binarization/DynamicRange.h"

namespace Kestrel {

struct CBinarization {
    // The image that the thresholds are for. It may have been stretched, sharpened, thinned or cleared of texture.
    CGrayImage image;
    CDarknessRange range;
    CThresholdRows thresholds;
};

// `maySharpen` only has an effect with the setting UseGraySharpeningFilter.
CBinarization FindLineThresholds(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode, bool maySharpen);
// For a line that is known to come out too black: the image is not enhanced, and each threshold gives way to the next
// lighter one.
CBinarization FindLighterLineThresholds(CGrayImage image, const CLineImageInfo& line, BinarizationMode mode);

} // namespace Kestrel
