// Forms of a bilevel image with random access to its pixels, and the conversions between them and runs.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// One bit a pixel, set for black, with white margins: the pixels of the rows -1 and Height() and of 16 columns on
// either side can be read without a test.
class CRasterImage {
public:
    // Pixel x is bit x + MarginBits of its row, counted from the lowest bit of the row's first word.
    static constexpr int MarginBits = 16;

    CRasterImage() = default;
    // All white.
    CRasterImage(int width, int height);
    explicit CRasterImage(const CRLEImage& image);

    bool IsEmpty() const { return words_.empty(); }
    int Width() const { return width_; }
    int Height() const { return height_; }
    // Words per row.
    int Stride() const { return stride_; }
    const std::uint32_t* Row(int y) const { return words_.data() + (y + 1) * stride_; }
    std::uint32_t* Row(int y) { return words_.data() + (y + 1) * stride_; }

    bool IsBlack(int x, int y) const { return (Row(y)[WordOf(x)] & BitOf(x)) != 0; }
    void SetBlack(int x, int y) { Row(y)[WordOf(x)] |= BitOf(x); }

    CRLEImage CreateRLEImage() const;

private:
    static int WordOf(int x) { return (x + MarginBits) >> 5; }
    static std::uint32_t BitOf(int x) { return std::uint32_t(1) << ((x + MarginBits) & 31); }

    int width_ = 0;
    int height_ = 0;
    int stride_ = 0;
    std::vector<std::uint32_t> words_;
};

// Sets bit firstBit + x, lowest bits first, for every black pixel x of a row. Returns the next row.
const CRLERun* PackRLERowToBits(const CRLERun* row, std::uint32_t* words, int firstBit = 0);
// The reverse; `destination` needs MaxRLERowCells(width) cells.
CRLERun* UnpackBitsToRLERow(const std::uint32_t* words, int width, CRLERun* destination, int firstBit = 0);

enum class BlackBit { Zero, One };

// Rows as image files and displays keep them: highest bit first, each padded with white to a multiple of `alignment`
// bytes.
std::vector<std::uint8_t> PackRLEImageToBits(const CRLEImage& image, BlackBit blackBit, int alignment = 1);

// One byte a pixel, row after row: 255 for black and 0 for white.
std::vector<std::uint8_t> RLEImageToByteRaster(const CRLEImage& image);
// Black where a byte is at least `threshold`.
CRLEImage ByteRasterToRLEImage(std::span<const std::uint8_t> bytes, int width, int height, int threshold = 1);
// Writes the runs of the columns whose value is at least their threshold plus `offset`, and the terminator.
CRLERun* ThresholdByteRowToRuns(std::span<const std::uint8_t> values, std::span<const std::uint8_t> thresholds,
                                int offset, CRLERun* destination);

} // namespace Kestrel
