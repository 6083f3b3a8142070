/*
 * Holds a raster of 16-bit levels and derives others from it: on another scale, in another size,
 * or as bytes for a display. Resizing is done for the width alone, and the height goes through the
 * same code by way of a transposed copy. Changes of scale and size round up, so a faint positive
 * level does not vanish.
 */
#include "Images/Raster/GreyBitmap.h"

#include "Images/Statistics/EvenDistribution.h"
#include <Kestrel/Errors.h>

#include <algorithm>
#include <numeric>

namespace Kestrel {

namespace {

// The divisor must be positive. 7 / 4 gives (7 + 3) / 4 = 2; a negative dividend gets no addition,
// because integer division already cuts it towards zero.
std::int16_t DivideRoundingUp(int dividend, int divisor)
{
    return static_cast<std::int16_t>((dividend + (dividend > 0 ? divisor - 1 : 0)) / divisor);
}

} // namespace

CGreyBitmap::CGreyBitmap(int width, int height, int fullScale) : width_(width), height_(height), fullScale_(fullScale)
{
    VSK_ASSERT(width >= 1 && height >= 1);
    cells_.resize(static_cast<std::size_t>(width) * height);
}

CGreyBitmap CGreyBitmap::WithFullScale(int fullScale) const
{
    VSK_ASSERT(fullScale_ >= 1 && fullScale >= 1);
    CGreyBitmap result(width_, height_, fullScale);
    std::transform(cells_.begin(), cells_.end(), result.cells_.begin(),
                   [&](int level) { return DivideRoundingUp(level * fullScale, fullScale_); });
    return result;
}

CGreyBitmap CGreyBitmap::Resize(int width, int height) const
{
    // Both passes round up: a 2 by 2 bitmap with a single cell of 1 shrinks to one cell of 1.
    return ResizeWidth(width).ResizeHeight(height);
}

CGreyBitmap CGreyBitmap::ResizeWidth(int width) const
{
    VSK_ASSERT(!cells_.empty());
    CGreyBitmap result(width, height_, fullScale_);
    // The smaller width sets the number of blocks, so there are no more blocks than cells on
    // either side. Two cells of 10 and 5 that share a block become (15 + 1) / 2 = 8.
    const int blockCount = std::min(width, width_);
    const std::vector<int> source = DistributeEvenly(width_, blockCount);
    const std::vector<int> target = DistributeEvenly(width, blockCount);
    for (int y = 0; y < height_; ++y) {
        const auto from = cells_.begin() + y * width_;
        const auto to = result.cells_.begin() + y * width;
        for (int block = 0; block < blockCount; ++block) {
            const int sum = std::accumulate(from + source[block], from + source[block + 1], 0);
            std::fill(to + target[block], to + target[block + 1],
                      DivideRoundingUp(sum, source[block + 1] - source[block]));
        }
    }
    return result;
}

CGreyBitmap CGreyBitmap::ResizeHeight(int height) const
{
    return Transpose().ResizeWidth(height).Transpose();
}

CGreyBitmap CGreyBitmap::Transpose() const
{
    CGreyBitmap result(height_, width_, fullScale_);
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            result.At(y, x) = At(x, y);
    return result;
}

std::vector<std::uint8_t> CGreyBitmap::CreateDisplayBitmap() const
{
    VSK_ASSERT(fullScale_ >= 1);
    const std::size_t rowBytes = (width_ + 3) / 4 * 4;
    std::vector<std::uint8_t> bytes(rowBytes * height_);
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            // Half the scale is added to round to the nearest: level 1 of 2 gives 128. The clamp
            // catches cells that were set outside the scale.
            const int darkness = (255 * At(x, y) + fullScale_ / 2) / fullScale_;
            bytes[(height_ - 1 - y) * rowBytes + x] = static_cast<std::uint8_t>(std::clamp(darkness, 0, 255));
        }
    }
    return bytes;
}

} // namespace Kestrel
