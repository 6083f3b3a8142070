// Leptonica has the same, pixel by pixel.
#include "Layout/Picture/Threshold.h"

#include <algorithm>
#include <array>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace Kestrel {

namespace {

constexpr int WordBits = 32;

// A bit for each of as many shades; the first is the highest.
l_uint32 FindInk(const uint8_t* shades, uint8_t threshold)
{
#ifdef __SSE2__
    const auto findPaper = [&](const uint8_t* half) {
        const __m128i limit = _mm_set1_epi8(char(threshold));
        // Leptonica has the first pixel in the highest byte of a word, but the first word at the lowest address.
        const __m128i values = _mm_shuffle_epi32(_mm_loadu_si128(reinterpret_cast<const __m128i*>(half)), 0x1B);
        return l_uint32(_mm_movemask_epi8(_mm_cmpeq_epi8(_mm_max_epu8(values, limit), values)));
    };
    return ~(findPaper(shades) << WordBits / 2 | findPaper(shades + WordBits / 2));
#else
    l_uint32 ink = 0;
    for (int x = 0; x < WordBits; ++x)
        ink = ink << 1 | l_uint32{ GET_DATA_BYTE(shades, x) < threshold };
    return ink;
#endif
}

} // namespace

CPix Binarize(const CPix& gray, int threshold)
{
    const int width = WidthOf(gray);
    CPix bilevel = Own(pixCreateNoInit(width, HeightOf(gray), 1));
    pixCopyResolution(bilevel.get(), gray.get());
    const int rest = width % WordBits;
    for (int y = 0; y < HeightOf(gray); ++y) {
        const auto row = reinterpret_cast<const uint8_t*>(pixGetData(gray.get()) + size_t(y) * pixGetWpl(gray.get()));
        l_uint32* ink = pixGetData(bilevel.get()) + size_t(y) * pixGetWpl(bilevel.get());
        for (int x = 0; x + WordBits <= width; x += WordBits)
            *ink++ = FindInk(row + x, uint8_t(threshold));
        if (rest != 0) {
            std::array<uint8_t, WordBits> end{};
            std::copy(row + width - rest, row + pixGetWpl(gray.get()) * sizeof(l_uint32), end.begin());
            *ink = FindInk(end.data(), uint8_t(threshold)) & ~l_uint32{} << (WordBits - rest);
        }
    }
    return bilevel;
}

} // namespace Kestrel
