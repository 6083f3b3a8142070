// A small raster of levels from 0 (white) to a declared full scale (black), in which samples of a letter are summed.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Kestrel {

class CGreyBitmap {
public:
    CGreyBitmap() = default;
    // All white.
    CGreyBitmap(int width, int height, int fullScale);

    int Width() const { return width_; }
    int Height() const { return height_; }
    int FullScale() const { return fullScale_; }
    std::int16_t At(int x, int y) const { return cells_[y * width_ + x]; }
    std::int16_t& At(int x, int y) { return cells_[y * width_ + x]; }
    // Row after row.
    std::span<const std::int16_t> Cells() const { return cells_; }
    std::span<std::int16_t> Cells() { return cells_; }

    // The same picture on another scale; levels are rounded up.
    [[nodiscard]] CGreyBitmap WithFullScale(int fullScale) const;
    // Shrinking averages cells, growing repeats them.
    [[nodiscard]] CGreyBitmap Resize(int width, int height) const;
    [[nodiscard]] CGreyBitmap ResizeWidth(int width) const;
    [[nodiscard]] CGreyBitmap ResizeHeight(int height) const;
    // Darkness from 0 to 255 as displays take it: the bottom row first, rows padded to four bytes.
    std::vector<std::uint8_t> CreateDisplayBitmap() const;

    bool operator==(const CGreyBitmap&) const = default;

private:
    CGreyBitmap Transpose() const;

    int width_ = 0;
    int height_ = 0;
    int fullScale_ = 0;
    std::vector<std::int16_t> cells_;
};

} // namespace Kestrel
