/*
 * Turns a gray image into a run-length one, row by row, with a threshold for each column.
 */
#include "Lines/Binarization/Thresholds.h"

#include "Images/Raster/RasterImage.h"

namespace Kestrel {

CRLEImage BinarizeByThresholds(const Thresholds& thresholds, const CGrayImage& image, int offset)
{
    CheckRLEImageSize(image.Width(), image.Height());
    CRLEImageBuilder builder(image.Width());
    std::vector<CRLERun> row(MaxRLERowCells(image.Width()));
    for (int y = 0; y < image.Height(); ++y) {
        ThresholdByteRowToRuns(image.Row(y), thresholds, offset, row.data());
        builder.AddRows(row.data());
    }
    return builder.Build();
}

CRLEImage BinarizeByTwoThresholds(Thresholds first, const Thresholds& second, const CGrayImage& image, int offset)
{
    VSK_ASSERT(first.size() == second.size());
    // A pixel is black by either threshold once it reaches the lower one. With 120 and 130, an
    // offset of -20 gives 110 and one of 5 leaves 120.
    for (std::size_t x = 0; x < first.size(); ++x)
        first[x] = static_cast<std::uint8_t>(std::clamp<int>(second[x] + offset, 0, first[x]));
    return BinarizeByThresholds(first, image);
}

} // namespace Kestrel
