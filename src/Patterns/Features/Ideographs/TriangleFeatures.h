// To which side the ink of a window leans, from 0 to 30; ink that is evenly spread gives 15.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// These append their values for nine windows of a convolution image, row by row. To the left, then to the right:
void CalculateFlatTriangleFeatures(const CRLEImage& image, std::vector<uint8_t>& features);
// To each of the four corners:
void CalculateDiagonalTriangleFeatures(const CRLEImage& image, std::vector<uint8_t>& features);

// To the left or the right of one window, given in a frame in which the image spans 0..256 both ways. 31 for a window
// that is too narrow or lies too far outside.
int CalculateCjkTriangleFeature(const CRect& window, const CRLEImage& image, bool leansRight);

} // namespace Kestrel
