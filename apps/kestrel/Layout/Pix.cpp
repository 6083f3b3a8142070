#include "Layout/Pix.h"

namespace Kestrel {

// Leptonica has the same, but takes the pixels one by one, which was a fifth of the time for a page in gray.
CPix Binarize(const CPix& gray, int threshold)
{
    constexpr uint64_t Ones = 0x0101010101010101;
    constexpr uint64_t Tops = 0x80 * Ones;
    constexpr uint64_t Gather =
        0x0102040810204080; // brings the lowest bits of eight bytes together in the highest byte
    const uint64_t limits = Ones * uint8_t(threshold);
    const CPix bilevel = Own(pixCreate(WidthOf(gray), HeightOf(gray), 1));
    pixCopyResolution(bilevel.get(), gray.get());
    const int grayWords = pixGetWpl(gray.get()), words = pixGetWpl(bilevel.get());
    for (int y = 0; y < HeightOf(gray); ++y) {
        const l_uint32* shades = pixGetData(gray.get()) + size_t(y) * grayWords;
        l_uint32* row = pixGetData(bilevel.get()) + size_t(y) * words;
        for (int word = 0; word < grayWords; word += 2) {
            const uint64_t pixels = uint64_t(shades[word]) << 32 | (word + 1 < grayWords ? shades[word + 1] : 0);
            const uint64_t differences = (pixels | Tops) - (limits & ~Tops);
            const uint64_t below = ((~pixels & limits) | (~(pixels ^ limits) & ~differences)) & Tops;
            row[word / 8] |= l_uint32((below >> 7) * Gather >> 56) << (24 - word % 8 * 4);
        }
    }
    pixSetPadBits(bilevel.get(), 0);
    return bilevel;
}

} // namespace Kestrel
