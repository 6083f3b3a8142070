/*
 * Makes run-length images from text, rectangles or a seed, and shows images as text or files.
 * Random blots become rectangles, which are painted on a byte raster and then converted to runs.
 * RowsOf gives the text that PrintTo writes, and the three dumps share one writer and differ in
 * how they pack pixels.
 */
#include "Support/Images/Picture.h"

#include "Images/Raster/RasterImage.h"

#include <fstream>
#include <random>

namespace Kestrel {

namespace {

void WriteNetpbm(const std::string& path, const std::string& header, std::span<const std::uint8_t> bytes)
{
    std::ofstream file;
    // Set before open, so that a path that cannot be opened throws as well.
    file.exceptions(std::ios::failbit | std::ios::badbit);
    file.open(path, std::ios::binary);
    file << header;
    file.write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    // Closed by hand because the destructor would swallow an error in the last flush.
    file.close();
}

template <class Image>
std::string SizeLine(const Image& image)
{
    return std::to_string(image.Width()) + ' ' + std::to_string(image.Height()) + '\n';
}

} // namespace

CRLEImage Picture(const std::vector<std::string>& rows)
{
    int width = 0;
    for (const std::string& row : rows)
        width = std::max(width, static_cast<int>(row.size()));
    return PictureWhere(width, static_cast<int>(rows.size()), [&](int x, int y) {
        // The length check comes first: a row shorter than the widest is white on its right.
        return x < std::ssize(rows[y]) && rows[y][x] != '.' && rows[y][x] != ' ';
    });
}

std::vector<std::string> RowsOf(const CRLEImage& image)
{
    if (image.IsNull())
        return {};
    std::vector<std::string> rows(image.Height(), std::string(image.Width(), '.'));
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row)
            rows[row.y].replace(run.start, run.Length(), run.Length(), '#');
    }
    return rows;
}

CRLEImage PictureOfRects(int width, int height, const std::vector<CRect>& rects)
{
    std::vector<std::uint8_t> pixels(static_cast<std::size_t>(width) * height);
    for (const CRect& rect : rects) {
        // Parts outside the picture are cut off here, so the fill stays within the raster.
        // RandomPicture relies on this for blots that cross an edge.
        const CRect visible = rect & CRect(0, 0, width, height);
        for (int y = visible.top; y < visible.bottom; ++y)
            std::fill_n(pixels.begin() + y * width + visible.left, visible.Width(), 1);
    }
    return ByteRasterToRLEImage(pixels, width, height);
}

CRLEImage RandomPicture(int width, int height, unsigned seed)
{
    std::mt19937 random(seed);
    // A plain remainder, since the standard fixes the output of mt19937 but not that of its
    // distributions. The limit must not be 0, so neither may the width or height.
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    const int maxSide = 1 + below(6);
    // Smaller blots come in greater numbers. For 64 by 64 pixels, a side of 6 and a factor of 2,
    // it is 1 + 8192 / 40 = 205.
    std::vector<CRect> blots(1 + width * height * (1 + below(4)) / (maxSide * maxSide + 4));
    for (CRect& blot : blots) {
        blot.left = below(width);
        blot.top = below(height);
        blot.right = blot.left + 1 + below(maxSide);
        blot.bottom = blot.top + 1 + below(maxSide);
    }
    return PictureOfRects(width, height, blots);
}

void PrintTo(const CRLEImage& image, std::ostream* stream)
{
    // A malformed image must not reach RowsOf, which places runs by their own coordinates.
    if (image.IsNull() || !image.IsValid()) {
        *stream << (image.IsNull() ? "(null image)" : "(malformed image)");
        return;
    }
    for (const std::string& row : RowsOf(image))
        *stream << '\n' << row;
    *stream << '\n';
}

void DumpImage(const CRLEImage& image, const std::string& path)
{
    WriteNetpbm(path, "P4\n" + SizeLine(image), PackRLEImageToBits(image, BlackBit::One));
}

void DumpImage(const CGrayImage& image, const std::string& path)
{
    std::vector<std::uint8_t> brightness;
    for (const std::uint8_t darkness : image.Pixels())
        brightness.push_back(static_cast<std::uint8_t>(255 - darkness));
    WriteNetpbm(path, "P5\n" + SizeLine(image) + "255\n", brightness);
}

void DumpImage(const CColorImage& image, const std::string& path)
{
    std::vector<std::uint8_t> channels;
    for (const std::uint32_t color : image.Pixels()) {
        // The lowest byte goes first and the highest is dropped: 0x112233 is written as 0x33,
        // 0x22, 0x11.
        for (const int shift : { 0, 8, 16 })
            channels.push_back(static_cast<std::uint8_t>(color >> shift));
    }
    WriteNetpbm(path, "P6\n" + SizeLine(image) + "255\n", channels);
}

} // namespace Kestrel
