/*
 * Converts between colours and darkness, where larger values are darker, and doubles images by
 * interpolation. A colour image is doubled by splitting it into three darkness planes, doubling
 * each and joining them again. Interpolation gathers a four by four neighbourhood with gaps
 * already filled, so the kernels need no tests for edges or missing data.
 */
#include "Images/Gray/GrayImage.h"

#include <array>

namespace Kestrel {

namespace {

constexpr int RedShift = 0;
constexpr int GreenShift = 8;
constexpr int BlueShift = 16;

std::uint8_t Channel(std::uint32_t color, int shift)
{
    // The cast drops the higher channels, so no mask is needed.
    return static_cast<std::uint8_t>(color >> shift);
}

std::uint8_t DarknessOf(std::uint32_t color)
{
    // The marker for missing data has to be recognised before the weighting, which would turn it
    // into an ordinary darkness.
    if (color == ReservedBackgroundColor)
        return ReservedBackgroundGray;
    // The weights add up to 32768, which the shift divides out, so pure white gives exactly 255
    // and darkness 0.
    const int luma =
        (9798 * Channel(color, RedShift) + 19235 * Channel(color, GreenShift) + 3735 * Channel(color, BlueShift)) >> 15;
    // Of the darkness only 64 levels remain: the low two bits are cleared in the lighter half and
    // set in the darker one, so 126 becomes 124 and 130 becomes 131.
    const int darkness = 255 - luma;
    // Away from the middle, so that white and black stay what they are.
    return static_cast<std::uint8_t>(darkness < 128 ? darkness & ~3 : darkness | 3);
}

template <class Convert>
CGrayImage ConvertPixels(const CColorImage& image, Convert convert)
{
    CGrayImage gray(image.Width(), image.Height(), image.Resolution());
    std::transform(image.Pixels().begin(), image.Pixels().end(), gray.MutablePixels().begin(), convert);
    return gray;
}

// The pixels from one up and left to two down and right; where there is no data, the pixel itself.
using CNeighbourhood = std::array<std::array<int, 4>, 4>;

CNeighbourhood NeighbourhoodOf(const CGrayImage& image, int x, int y)
{
    const int centre = image.At(x, y);
    CNeighbourhood pixels;
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            const int atX = x + column - 1;
            const int atY = y + row - 1;
            // Tested before the read, as the window reaches one pixel up and left and two pixels
            // down and right of the image's border pixels.
            const bool isInside = atX >= 0 && atX < image.Width() && atY >= 0 && atY < image.Height();
            const int value = isInside ? image.At(atX, atY) : centre;
            // A missing neighbour counts as the centre, so the marker value does not bleed into
            // the interpolated pixels.
            pixels[row][column] = value == ReservedBackgroundGray ? centre : value;
        }
    }
    return pixels;
}

// The weights of every kernel add up to 4096.
std::uint8_t ToPixel(int weightedSum)
{
    // Adding 2047 rounds positive sums to the nearest whole number, with exact halves going down.
    return ToRealDarkness((weightedSum + 2047) / 4096);
}

std::uint8_t InterpolateHalfway(int before, int from, int to, int after)
{
    // The outer pixels weigh negatively, which keeps edges steep but can overshoot: 0, 100, 100, 0
    // gives 121. Results may even be negative, so they pass through ToRealDarkness before they
    // become a byte.
    return ToPixel(2472 * (from + to) - 424 * (before + after));
}

std::uint8_t InterpolateDiagonally(const CNeighbourhood& n)
{
    // The pair at the lower left and upper right weighs more than the other diagonal pair, so the
    // result depends on which way an edge slants.
    return ToPixel(1236 * (n[1][1] + n[2][2]) + 1748 * (n[2][1] + n[1][2]) - 212 * (n[0][0] + n[3][3])
                   + 300 * (n[3][0] + n[0][3]) - 512 * (n[2][0] + n[3][1] + n[0][2] + n[1][3]));
}

} // namespace

CGrayImage ToGray(const CColorImage& image)
{
    return ConvertPixels(image, DarknessOf);
}

CColorPlanes SplitPlanes(const CColorImage& image)
{
    const auto plane = [&](int shift) {
        // Inverting the bits turns a channel value into 255 minus itself, its darkness. Unlike in
        // DarknessOf, no colour is treated specially.
        return ConvertPixels(image, [shift](std::uint32_t color) { return Channel(~color, shift); });
    };
    return { plane(RedShift), plane(GreenShift), plane(BlueShift) };
}

CColorImage FromPlanes(const CColorPlanes& planes)
{
    CColorImage image(planes.red.Width(), planes.red.Height(), planes.red.Resolution());
    // Turns darkness back into brightness and merges it with OR, which relies on the channel's
    // bits still being zero. Every plane must have the size of the red one.
    const auto addPlane = [&](const CGrayImage& plane, int shift) {
        VSK_ASSERT(plane.Width() == image.Width() && plane.Height() == image.Height());
        const std::span<std::uint32_t> pixels = image.MutablePixels();
        std::transform(
            pixels.begin(), pixels.end(), plane.Pixels().begin(), pixels.begin(),
            [shift](std::uint32_t color, std::uint32_t darkness) { return color | (255 - darkness) << shift; });
    };
    addPlane(planes.red, RedShift);
    addPlane(planes.green, GreenShift);
    addPlane(planes.blue, BlueShift);
    return image;
}

CGrayImage Upscale2x(const CGrayImage& image)
{
    if (image.IsNull())
        return {};
    // Starting from the marker value means that a source pixel without data can be skipped below
    // and leaves four pixels without data.
    CGrayImage doubled(2 * image.Width(), 2 * image.Height(), 2 * image.Resolution(), ReservedBackgroundGray);
    for (int y = 0; y < image.Height(); ++y) {
        const std::span<std::uint8_t> upper = doubled.MutableRow(2 * y);
        const std::span<std::uint8_t> lower = doubled.MutableRow(2 * y + 1);
        for (int x = 0; x < image.Width(); ++x) {
            if (image.At(x, y) == ReservedBackgroundGray)
                continue;
            const CNeighbourhood n = NeighbourhoodOf(image, x, y);
            // The source pixel is kept unchanged at the upper left of its two by two block. The
            // other three lie half a step to the right, below and diagonally.
            upper[2 * x] = image.At(x, y);
            upper[2 * x + 1] = InterpolateHalfway(n[1][0], n[1][1], n[1][2], n[1][3]);
            lower[2 * x] = InterpolateHalfway(n[0][1], n[1][1], n[2][1], n[3][1]);
            lower[2 * x + 1] = InterpolateDiagonally(n);
        }
    }
    return doubled;
}

CColorImage Upscale2x(const CColorImage& image)
{
    if (image.IsNull())
        return {};
    const CColorPlanes planes = SplitPlanes(image);
    return FromPlanes({ Upscale2x(planes.red), Upscale2x(planes.green), Upscale2x(planes.blue) });
}

void FillColumnsWithBackground(CGrayImage& image, int from, int to)
{
    VSK_ASSERT(!image.IsNull());
    // Clips the half-open range to the image: from -3 to 2 fills columns 0 and 1. A range that
    // ends up empty changes nothing.
    from = std::max(from, 0);
    to = std::min(to, image.Width());
    for (int y = 0; from < to && y < image.Height(); ++y)
        std::fill_n(image.MutableRow(y).begin() + from, to - from, ReservedBackgroundGray);
}

int ScaleToGrayRowLength(int resolution)
{
    // Eight for every started 32 of the resolution: 300 counts as ten steps and gives 80.
    return (resolution + 31) / 32 * 8;
}

} // namespace Kestrel
