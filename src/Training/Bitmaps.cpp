/*
 * Makes pictures of 24-bit colours, stored row by row: a white sheet, ink painted on it from runs,
 * or a gray image converted.
 */
#include "Training/Bitmaps.h"

namespace Kestrel {
namespace {

constexpr uint32_t WhiteColor = 0xFFFFFF;
constexpr uint32_t OneOfEachChannel = 0x010101;

} // namespace

CBitmap CreateWhiteBitmap(int width, int height)
{
    return { width, height, std::vector<uint32_t>(static_cast<size_t>(width) * height, WhiteColor) };
}

void PaintInk(CBitmap& bitmap, const CRLEImage& image, CPoint corner, uint32_t color)
{
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row) {
            // Clipping comes first, because in this layout a run past the right edge would
            // continue in the next row.
            const CRect ink = CRect(run.start, row.y, run.end, row.y + 1).Shifted(corner.x, corner.y)
                              & CRect(0, 0, bitmap.width, bitmap.height);
            std::fill_n(bitmap.pixels.begin() + ptrdiff_t{ ink.top } * bitmap.width + ink.left, ink.Width(), color);
        }
    }
}

CBitmap ToBitmap(const CGrayImage& image)
{
    CBitmap bitmap{ image.Width(), image.Height() };
    // Darkness 0 gives white, 16 gives 0xEFEFEF and 255 gives black.
    for (const uint8_t darkness : image.Pixels())
        bitmap.pixels.push_back(WhiteColor - darkness * OneOfEachChannel);
    return bitmap;
}

} // namespace Kestrel
