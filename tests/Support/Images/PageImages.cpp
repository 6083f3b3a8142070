/*
 * Unpacks black runs into rows of packed bits, the leftmost pixel in the highest bit.
 */
#include "Support/Images/PageImages.h"

namespace Kestrel {

CPageImage ToPageImage(const CRLEImage& image, int resolution)
{
    const size_t bytesPerRow = (image.Width() + 7) / 8;
    std::vector<uint8_t> bits(bytesPerRow * image.Height());
    uint8_t* target = bits.data();
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row) {
            // The end is exclusive. Pixel 10 sets 0x80 >> 2, or 0x20, in byte 1.
            for (int x = run.start; x < run.end; ++x)
                target[x / 8] |= 0x80 >> x % 8;
        }
        target += bytesPerRow;
    }
    return { image.Width(), image.Height(), resolution, { bits.data(), bytesPerRow } };
}

} // namespace Kestrel
