/*
 * Converts a bilevel image between runs, 32-bit words, packed bytes and one byte a pixel. Rows of
 * runs have no index: each one ends with a terminator, and packing a row returns the start of the
 * next, which is how a whole image is walked. In the other direction a row is written to a scratch
 * array and handed to a CRLEImageBuilder, one row at a time. The words count pixels from the
 * lowest bit, the packed bytes from the highest.
 */
#include "Images/Raster/RasterImage.h"

#include "Images/Rle/ScratchArray.h"

#include <algorithm>
#include <bit>

namespace Kestrel {

namespace {

constexpr int WordBits = 32;
constexpr std::uint32_t AllBits = ~std::uint32_t(0);

// Sets the bits [start, end), of which there must be at least one. For 30 to 35 the first word
// gets bits 30 and 31 and the second gets bits 0 to 2. Other bits keep their values.
void SetBits(std::uint32_t* words, int start, int end)
{
    const int firstWord = start / WordBits;
    const int lastWord = (end - 1) / WordBits;
    const std::uint32_t fromStart = AllBits << (start % WordBits);
    const std::uint32_t toEnd = AllBits >> (WordBits - 1 - (end - 1) % WordBits);
    if (firstWord == lastWord) {
        words[firstWord] |= fromStart & toEnd;
        return;
    }
    words[firstWord] |= fromStart;
    std::fill(words + firstWord + 1, words + lastWord, AllBits);
    words[lastWord] |= toEnd;
}

// The first set bit of `words ^ flip` from `start` on; `end` when there is none before it.
int FindBit(const std::uint32_t* words, std::uint32_t flip, int start, int end)
{
    while (start < end) {
        // The shift drops the bits before `start` and brings in zeros from above, so nothing is
        // found past the word. A bit found at or after `end` counts as none, hence the minimum.
        if (const std::uint32_t rest = (words[start / WordBits] ^ flip) >> (start % WordBits))
            return std::min(start + std::countr_zero(rest), end);
        // Goes on to the first bit of the next word: 37 becomes 64.
        start += WordBits - start % WordBits;
    }
    return end;
}

template <class IsBlack>
CRLERun* WriteRunsWhere(int width, CRLERun* destination, IsBlack isBlack)
{
    // The inner loop stops at a white pixel or at the width, so the outer step may skip that
    // column. Runs are therefore at least one pixel apart.
    for (int x = 0; x < width; ++x) {
        if (!isBlack(x))
            continue;
        const int start = x;
        do
            ++x;
        while (x < width && isBlack(x));
        *destination++ = CRLERun(start, x);
    }
    return WriteEmptyRLERows(destination, 1);
}

} // namespace

CRasterImage::CRasterImage(int width, int height)
    : width_(width), height_(height), stride_((width + 2 * MarginBits + WordBits - 1) / WordBits)
{
    VSK_ASSERT(width >= 0 && height >= 0);
    // The two extra rows are the margins above and below, and the vector fills them with zeros,
    // which is white.
    words_.resize(static_cast<std::size_t>(height + 2) * stride_);
}

CRasterImage::CRasterImage(const CRLEImage& image) : CRasterImage(image.Width(), image.Height())
{
    const CRLERun* row = image.Runs();
    for (int y = 0; y < height_; ++y)
        row = PackRLERowToBits(row, Row(y), MarginBits);
}

CRLEImage CRasterImage::CreateRLEImage() const
{
    CRLEImageBuilder builder(width_);
    CScratchArray<CRLERun> row(MaxRLERowCells(width_));
    for (int y = 0; y < height_; ++y) {
        UnpackBitsToRLERow(Row(y), width_, row.data(), MarginBits);
        builder.AddRows(row.data());
    }
    return builder.Build();
}

const CRLERun* PackRLERowToBits(const CRLERun* row, std::uint32_t* words, int firstBit)
{
    // Bits are only added, so the words must be zero beforehand if the row is to come out exact.
    for (; !row->IsTerminator(); ++row)
        SetBits(words, firstBit + row->start, firstBit + row->end);
    return row + 1;
}

CRLERun* UnpackBitsToRLERow(const std::uint32_t* words, int width, CRLERun* destination, int firstBit)
{
    VSK_ASSERT(width <= MaxRLEImageSide);
    const int endBit = firstBit + width;
    // Looks in turn for the next black bit and, with all bits flipped, for the next white one. A
    // row without black skips the loop and yields just its end.
    for (int start = FindBit(words, 0, firstBit, endBit); start < endBit;) {
        const int end = FindBit(words, AllBits, start, endBit);
        *destination++ = CRLERun(start - firstBit, end - firstBit);
        start = FindBit(words, 0, end, endBit);
    }
    return WriteEmptyRLERows(destination, 1);
}

std::vector<std::uint8_t> PackRLEImageToBits(const CRLEImage& image, BlackBit blackBit, int alignment)
{
    VSK_ASSERT(alignment >= 1);
    // A width of 10 with an alignment of 4 gives (10 + 31) / 32 * 4 = 4 bytes.
    const std::size_t rowBytes = (image.Width() + 8 * alignment - 1) / (8 * alignment) * alignment;
    std::vector<std::uint8_t> bytes(rowBytes * image.Height(), blackBit == BlackBit::One ? 0x00 : 0xFF);
    for (const CRLERow& row : image.Rows()) {
        // All bits start as white, so flipping makes a pixel black for either value of blackBit.
        // This needs runs that do not overlap, as a second flip would turn the pixel white again.
        for (const CRLERun run : row)
            for (int x = run.start; x < run.end; ++x)
                bytes[row.y * rowBytes + x / 8] ^= static_cast<std::uint8_t>(0x80 >> (x % 8));
    }
    return bytes;
}

std::vector<std::uint8_t> RLEImageToByteRaster(const CRLEImage& image)
{
    const std::size_t width = image.Width();
    std::vector<std::uint8_t> bytes(width * image.Height());
    for (const CRLERow& row : image.Rows())
        for (const CRLERun run : row)
            std::fill_n(bytes.data() + row.y * width + run.start, run.Length(), 255);
    return bytes;
}

CRLEImage ByteRasterToRLEImage(std::span<const std::uint8_t> bytes, int width, int height, int threshold)
{
    VSK_ASSERT(width >= 0 && height >= 0 && bytes.size() >= static_cast<std::size_t>(width) * height);
    CheckRLEImageSize(width, height);
    CRLEImageBuilder builder(width);
    CScratchArray<CRLERun> row(MaxRLERowCells(width));
    for (int y = 0; y < height; ++y) {
        const std::uint8_t* const pixels = bytes.data() + static_cast<std::size_t>(y) * width;
        WriteRunsWhere(width, row.data(), [=](int x) { return pixels[x] >= threshold; });
        builder.AddRows(row.data());
    }
    return builder.Build();
}

CRLERun* ThresholdByteRowToRuns(std::span<const std::uint8_t> values, std::span<const std::uint8_t> thresholds,
                                int offset, CRLERun* destination)
{
    VSK_ASSERT(thresholds.size() >= values.size() && values.size() <= MaxRLEImageSide);
    // The sum is an int and does not wrap: a threshold of 250 with an offset of 10 is 260, which
    // no byte reaches.
    return WriteRunsWhere(static_cast<int>(values.size()), destination,
                          [=](int x) { return values[x] >= thresholds[x] + offset; });
}

} // namespace Kestrel
