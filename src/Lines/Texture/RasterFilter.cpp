/*
 * Thins out weakly supported black pixels, 32 at a time, with bit operations on whole words. The
 * neighbours are shifted into the place of their pixel, so one AND tests a whole word. Reading
 * from `raster` and writing to `filtered` keeps earlier removals from affecting later pixels.
 */
#include "Lines/Texture/RasterFilter.h"

#include <array>

namespace Kestrel {

CRasterImage FilterRaster(const CRasterImage& raster, int arcLength)
{
    const int lastWord = raster.Stride() - 1;
    const auto leftOf = [](const std::uint32_t* row, int word) {
        return row[word] << 1 | (word > 0 ? row[word - 1] >> 31 : 0);
    };
    const auto rightOf = [lastWord](const std::uint32_t* row, int word) {
        return row[word] >> 1 | (word < lastWord ? row[word + 1] << 31 : 0);
    };

    CRasterImage filtered = raster;
    for (int y = 1; y < raster.Height() - 1; ++y) {
        const std::uint32_t* const above = raster.Row(y - 1);
        const std::uint32_t* const own = raster.Row(y);
        const std::uint32_t* const below = raster.Row(y + 1);
        for (int word = 0; word <= lastWord; ++word) {
            // Must stay in circular order, as an arc is a stretch of consecutive entries that
            // wraps from the last to the first.
            const std::array ring{ leftOf(above, word),  above[word], rightOf(above, word), rightOf(own, word),
                                   rightOf(below, word), below[word], leftOf(below, word),  leftOf(own, word) };
            std::uint32_t supported = 0;
            for (std::size_t first = 0; first < ring.size(); ++first) {
                std::uint32_t arc = own[word];
                for (int i = 0; i < arcLength; ++i)
                    arc &= ring[(first + i) % ring.size()];
                supported |= arc;
            }
            filtered.Row(y)[word] = supported;
        }
        // Beyond the sides counts as white above, which may have removed these pixels, so they are
        // put back.
        for (const int x : { 0, raster.Width() - 1 })
            if (raster.IsBlack(x, y))
                filtered.SetBlack(x, y);
    }
    return filtered;
}

} // namespace Kestrel
