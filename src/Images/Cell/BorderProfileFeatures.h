// Features of ideographs: how much the ink rises and falls from row to row inside a window with soft edges, which comes
// to counting the horizontal strokes there. Every value lies in 0..30.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <array>

namespace Kestrel {

// Eleven fixed windows over the image, then the same over the transposed image.
std::array<std::uint8_t, 22> CalculateBorderProfileFeatures(const CRLEImage& image, const CRLEImage& transposed);

// One window, given in a frame in which the image spans 0..256 both ways.
int CalculateGreyBorderFeature(const CRect& window, CRLEImage image);

} // namespace Kestrel
