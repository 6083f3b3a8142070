// The gray and colour forms of a page or a line, which the binarizer reads.
#pragma once

#include <Kestrel/Errors.h>
#include <Kestrel/Rect.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace Kestrel {

// Rows of pixels without padding. A value that is cheap to copy: copies share their pixels until one of them asks for
// the mutable ones. A default-constructed image is null.
template <class Pixel>
class CPixelImage {
public:
    CPixelImage() = default;
    CPixelImage(int width, int height, int resolution, Pixel fill = 0)
        : width_(width), height_(height), resolution_(resolution)
    {
        VSK_ASSERT(width >= 0 && height >= 0);
        pixels_ = std::make_shared<std::vector<Pixel>>(Offset(height), fill);
    }

    bool IsNull() const { return pixels_ == nullptr; }
    explicit operator bool() const { return pixels_ != nullptr; }
    int Width() const { return width_; }
    int Height() const { return height_; }
    // Dots per inch.
    int Resolution() const { return resolution_; }

    std::span<const Pixel> Pixels() const
    {
        VSK_ASSERT(pixels_ != nullptr);
        return *pixels_;
    }
    std::span<const Pixel> Row(int y) const { return Pixels().subspan(Offset(y), width_); }
    Pixel At(int x, int y) const { return (*pixels_)[Offset(y) + x]; }

    std::span<Pixel> MutablePixels()
    {
        VSK_ASSERT(pixels_ != nullptr);
        if (pixels_.use_count() > 1)
            pixels_ = std::make_shared<std::vector<Pixel>>(*pixels_);
        return *pixels_;
    }
    std::span<Pixel> MutableRow(int y) { return MutablePixels().subspan(Offset(y), width_); }

    // The rectangle must lie inside the image.
    [[nodiscard]] CPixelImage Crop(const CRect& rect) const
    {
        VSK_ASSERT(rect.left >= 0 && rect.top >= 0 && rect.right <= width_ && rect.bottom <= height_);
        CPixelImage part(rect.right - rect.left, rect.bottom - rect.top, resolution_);
        for (int y = 0; y < part.height_; ++y)
            std::copy_n(Row(rect.top + y).begin() + rect.left, part.width_, part.MutableRow(y).begin());
        return part;
    }

private:
    std::size_t Offset(int y) const { return static_cast<std::size_t>(y) * width_; }

    std::shared_ptr<std::vector<Pixel>> pixels_;
    int width_ = 0;
    int height_ = 0;
    int resolution_ = 0;
};

// Darkness: 0 is white and 255 is black.
using CGrayImage = CPixelImage<std::uint8_t>;
// Brightness of the channels as 0x00BBGGRR.
using CColorImage = CPixelImage<std::uint32_t>;

// Pixels that carry no data, such as those outside the scanned area.
constexpr std::uint8_t ReservedBackgroundGray = 1;
constexpr std::uint32_t ReservedBackgroundColor = 0xFEFEFE;

// For a computed darkness, which must not be taken for the reserved one.
constexpr std::uint8_t ToRealDarkness(int darkness)
{
    return static_cast<std::uint8_t>(darkness <= ReservedBackgroundGray ? 0 : std::min(darkness, 255));
}

// The darkness of each channel.
struct CColorPlanes {
    CGrayImage red;
    CGrayImage green;
    CGrayImage blue;
};

// Real pixels come out in 64 levels, none of them the reserved one.
CGrayImage ToGray(const CColorImage& image);
CColorPlanes SplitPlanes(const CColorImage& image);
CColorImage FromPlanes(const CColorPlanes& planes);

// Twice the size and the resolution, interpolated. Null stays null.
CGrayImage Upscale2x(const CGrayImage& image);
CColorImage Upscale2x(const CColorImage& image);

// Marks the columns [from, to), as far as they exist, as carrying no data.
void FillColumnsWithBackground(CGrayImage& image, int from, int to);

// A quarter of an inch in pixels, rounded up to a multiple of 8: the stretch over which gray levels are compared.
int ScaleToGrayRowLength(int resolution);

} // namespace Kestrel
