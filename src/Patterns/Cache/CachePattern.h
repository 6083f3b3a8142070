// One raster pattern of the user-pattern cache, made from a single cell: for each pixel in and around that cell, how
// much a black pixel of another cell speaks for a match there, or against it.
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Images/Gray/GrayImage.h"

#include <span>
#include <vector>

namespace Kestrel {

// The size of a cell and its base line, counted from its top.
struct CCellMeasures {
    int width = 0;
    int height = 0;
    int baseLine = 0;

    static CCellMeasures Of(const CMetricImage& cell)
    {
        return { cell.image.Width(), cell.image.Height(), cell.baseLineOffset };
    }

    // Cells are compared at 80 by 40 pixels at most.
    CCellMeasures FitToRaster() const;
    // What a difference of one pixel in size or place counts for, times 65536: less, the larger the cell.
    int GetHorizontalScale() const;
    int GetVerticalScale() const;

    bool operator==(const CCellMeasures&) const = default;
};

// The cell's image at the size of FitToRaster.
CRLEImage ScaleToCacheRaster(const CMetricImage& cell);

// How a pattern's weights lie: the scaled cell, with a border on each side in which another cell may shift.
struct CCacheRasterLayout {
    CCellMeasures raster;
    int borderX = 0;
    int borderY = 0;

    int GetWidth() const { return raster.width + 2 * borderX; }
    int GetHeight() const { return raster.height + 2 * borderY; }
    // With the raster at the size at which the cell is compared, and the borders in proportion.
    CCacheRasterLayout FitTo(const CCellMeasures& cell) const;

    bool operator==(const CCacheRasterLayout&) const = default;
};

class CCachePattern {
public:
    // A weight is stored in a signed byte.
    static constexpr int WeightLimit = 127;
    // Of the bordered raster; it keeps the sum of a column within 16 bits.
    static constexpr int MaxSide = 256;

    explicit CCachePattern(const CMetricImage& cell);
    // From the weights of the bordered raster, row by row, each within ±maxWeight. A raster that is not of the size at
    // which cells are compared is resampled.
    CCachePattern(const CCellMeasures& cell, const CCacheRasterLayout& layout, int maxWeight,
                  std::vector<std::int8_t> weights);

    const CCellMeasures& GetCell() const { return cell_; }
    const CCacheRasterLayout& GetLayout() const { return layout_; }
    int GetMaxWeight() const { return maxWeight_; }
    // Row by row, of the bordered raster.
    std::span<const std::int8_t> GetWeights() const
    {
        return std::span(weights_).first(size_t(layout_.GetWidth()) * layout_.GetHeight());
    }
    // As many weights as this may be read from any place in the raster on. They may belong to the next row, or to none.
    static constexpr int ReadAhead = 32;
    // The weights as darkness, in the cell's own proportions, centred on a white picture of this size.
    CGrayImage Draw(int width, int height) const;

    // The scores of a cell that covers just the positive weights, and of one that covers just the negative ones.
    int GetBestScore() const { return bestScore_; }
    int GetWorstScore() const { return worstScore_; }

    bool operator==(const CCachePattern&) const = default;

private:
    CCellMeasures cell_;
    CCacheRasterLayout layout_;
    int maxWeight_ = 0;
    std::vector<std::int8_t> weights_;
    int bestScore_ = 0;
    int worstScore_ = 0;

    void SetWeights(std::vector<std::int8_t> weights);
};

} // namespace Kestrel
