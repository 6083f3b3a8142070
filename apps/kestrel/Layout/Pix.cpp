#include "Layout/Pix.h"

#include <cstring>
#include <vector>

namespace Kestrel {

// Leptonica has the same, but takes the pixels one by one, which was a fifth of the time for a page in gray.
CPix Binarize(const CPix& gray, int threshold)
{
    constexpr size_t PixelsInByte = 8;
    constexpr uint64_t Ones = 0x0101010101010101;
    // Eight pixels become the bits of one byte. The first of them is the highest bit, and Leptonica keeps the first of
    // four bytes last.
    constexpr uint8_t Bits[PixelsInByte] = { 0x10, 0x20, 0x40, 0x80, 0x01, 0x02, 0x04, 0x08 };
    const CPix bilevel = Own(pixCreate(WidthOf(gray), HeightOf(gray), 1));
    pixCopyResolution(bilevel.get(), gray.get());
    const int grayWords = pixGetWpl(gray.get()), words = pixGetWpl(bilevel.get());
    const size_t width = grayWords * sizeof(l_uint32);
    std::vector<uint8_t> places((width + PixelsInByte - 1) / PixelsInByte * PixelsInByte), marks(places.size());
    for (size_t x = 0; x < width; ++x)
        places[x] = Bits[x % PixelsInByte];
    const uint8_t* const place = places.data();
    uint8_t* const mark = marks.data();
    for (int y = 0; y < HeightOf(gray); ++y) {
        const auto* const shades = reinterpret_cast<const uint8_t*>(pixGetData(gray.get()) + size_t(y) * grayWords);
        l_uint32* const row = pixGetData(bilevel.get()) + size_t(y) * words;
        for (size_t x = 0; x < width; ++x) {
            const uint8_t bit = place[x];
            mark[x] = shades[x] < uint8_t(threshold) ? bit : 0;
        }
        for (size_t byte = 0; byte < marks.size() / PixelsInByte; ++byte) {
            uint64_t pixels = 0;
            std::memcpy(&pixels, &mark[byte * PixelsInByte], sizeof(pixels));
            SET_DATA_BYTE(row, byte, pixels * Ones >> 56);
        }
    }
    pixSetPadBits(bilevel.get(), 0);
    return bilevel;
}

} // namespace Kestrel
