// The shape of a character cell in 74 numbers from 0 to 30, as the contour patterns store and compare it.
//
//    0..8   left, middle and right band of columns: top margin, bottom margin, runs
//    9..17  top, middle and bottom band of rows: left margin, right margin, runs
//   18..73  left-top, left-bottom, right-top and right-bottom quadrant: ink, contour pixels, horizontal edges,
//           vertical edges, mean row, mean column, and eight directions of the contour
#pragma once

#include <array>
#include <cstdint>

namespace Kestrel {

class CContourImage;
class CMetricImage;

inline constexpr int ContourFeatureCount = 74;
using CContourFeatures = std::array<uint8_t, ContourFeatureCount>;

// The contours are those of the cell's image, with their origin at the cell's top-left corner.
CContourFeatures CalculateContourFeatures(const CMetricImage& cell, const CContourImage& contours);
// The same with contours traced for the purpose.
CContourFeatures CalculateContourFeatures(const CMetricImage& cell);

} // namespace Kestrel
