// How strongly the strokes of a convolution image repeat from left to right at each of a few spacings, from 0 to 30.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// These append their values. 3 to 8 waves in the upper, the middle and the lower band of rows:
void CalculateFourierFeatures(const CRLEImage& image, std::vector<uint8_t>& features);
// 2 to 5 waves in each corner:
void CalculateShiftedFourierFeatures(const CRLEImage& image, std::vector<uint8_t>& features);

// 1 to 8 waves across an image of any size.
int CalculateFourierFeature(int waves, const CRLEImage& image);

} // namespace Kestrel
