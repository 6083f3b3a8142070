/*
 * Copies the pixels of a part out of the closed loop into one straight array, and searches such a
 * chain for the pixel nearest to a point without looking at each one.
 */
#include "Images/Contours/PartPixels.h"

#include <cmath>

namespace Kestrel {

CPartPixels::CPartPixels(const CPartOfOneContour& part) : CScratchArray(part.GetPixelCount())
{
    const std::span<const CImagePoint> loop = part.GetContour()->GetPixels();
    const std::span<const CImagePoint> untilLoopEnd = loop.subspan(part.GetStartIndex());
    // A part may run past the end of the loop: 5 pixels from index 7 of 10 are copied as 7, 8, 9
    // and then 0, 1.
    const size_t headSize = std::min(size(), untilLoopEnd.size());
    std::copy_n(loop.begin(), size() - headSize, std::copy_n(untilLoopEnd.begin(), headSize, begin()));
}

CNearestPixel FindNearestPixel(std::span<const CImagePoint> chain, CImagePoint point, CNearestPixel best)
{
    // No nearer pixel is more columns or rows away than this.
    const auto findReach = [&] { return static_cast<int64_t>(std::sqrt(static_cast<double>(best.squaredDistance))); };
    int64_t reach = findReach();
    for (int index = 0; index < std::ssize(chain);) {
        if (const int64_t distance = GetSquaredDistance(point, chain[index]); distance < best.squaredDistance) {
            best = { index, distance };
            reach = findReach();
        }
        const auto [dx, dy] = chain[index] - point;
        // A step along the chain changes the column and the row by at most one. With a reach of 5
        // and a pixel 20 columns away, the next 14 pixels are at least 6 away, so the search moves
        // on by 15. It moves by at least 1, or it would not end.
        index += static_cast<int>(std::max<int64_t>(1, std::max(std::abs(dx), std::abs(dy)) - reach));
    }
    return best;
}

} // namespace Kestrel
