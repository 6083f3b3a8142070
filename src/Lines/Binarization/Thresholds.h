// Thresholds that change along a line, and the bilevel images that they make.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// Per column, the darkness from which on a pixel is black.
using Thresholds = std::vector<std::uint8_t>;

// The light thresholds give the least black and the dark ones the most.
struct CThresholdRows {
    // Nothing but full black is black.
    explicit CThresholdRows(int width) : normal(width, 255), light(width, 255), dark(width, 255) {}

    Thresholds normal;
    Thresholds light;
    Thresholds dark;
};

// `offset` is added to every threshold.
CRLEImage BinarizeByThresholds(const Thresholds& thresholds, const CGrayImage& image, int offset = 0);
// Black by either the first thresholds or the second ones plus the offset.
CRLEImage BinarizeByTwoThresholds(Thresholds first, const Thresholds& second, const CGrayImage& image, int offset);

} // namespace Kestrel
