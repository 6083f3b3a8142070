/*
 * Lays white under the finished page by blending each one-byte shade with white according to its
 * alpha.
 */
#include "Pdf/Poppler/Painters.h"

#include <splash/SplashBitmap.h>

namespace Kestrel {

void CPagePainter::endPage()
{
    constexpr int White = 255;
    SplashBitmap& page = *getBitmap();
    const int width = page.getWidth();
    for (int y = 0; y < page.getHeight(); ++y) {
        unsigned char* const shades = page.getDataPtr() + y * page.getRowSize();
        const unsigned char* const cover = page.getAlphaPtr() + size_t(y) * width;
        for (int x = 0; x < width; ++x) {
            const auto sum = uint16_t(cover[x] * shades[x] + (White - cover[x]) * White);
            // Divides by 255 with shifts, rounded: cover 128 over shade 0 gives the sum 32385,
            // then 32639 >> 8 = 127. The largest sum, 65025, still fits 16 bits.
            shades[x] = uint8_t(uint16_t(sum + (sum >> 8) + 0x80) >> 8);
        }
    }
}

} // namespace Kestrel
