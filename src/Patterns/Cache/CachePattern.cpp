/*
 * Turns the image of one cell into a bordered raster of signed weights, and such weights back into
 * a picture. A new cell is reduced to the comparison size, padded, and weighed pixel by pixel;
 * ready-made weights are resampled if their raster has another size. Both ways end in SetWeights,
 * which derives the extreme scores and adds the spare bytes for reading ahead. The weights must by
 * then agree with layout_, as GetWeights and Draw rely on its size. Resampling and drawing go
 * through a grey bitmap in which 0 stands for -maxWeight and full scale for +maxWeight.
 */
#include "Patterns/Cache/CachePattern.h"

#include "Images/Raster/GreyBitmap.h"
#include "Images/Rle/StrokeThickness.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel {

namespace {

// A pixel of a thin stroke says more about the letter than one of a thick stroke, whose edge the scanner moves.
const Vsk::CTaskOption<double> ThicknessThreshold("ThicknessThreshold", 2.7);
// The smooth weight comes on top of the main one, so narrow strokes give 4 and 9, thick ones 2 and
// 7. Their sum may not exceed WeightLimit.
const Vsk::CTaskOption<int> MainWeightNarrow("MainWeightNarrow", 4);
const Vsk::CTaskOption<int> SmoothWeightNarrow("SmoothWeightNarrow", 5);
const Vsk::CTaskOption<int> MainWeightThick("MainWeightThick", 2);
const Vsk::CTaskOption<int> SmoothWeightThick("SmoothWeightThick", 5);

constexpr int MaxRasterWidth = 80;
constexpr int MaxRasterHeight = 40;

// In 65536ths: a size of 20 gives 1, a size of 40 one half. Sizes below 7 count as 7, which bounds
// the result and rules out a division by zero.
int GetScale(int size)
{
    constexpr int NominalSize = 20;
    constexpr int MinSize = 7;
    return NominalSize * 65536 / std::max(MinSize, size);
}

// A pixel weighs +main in the cell and -main beside it; `smooth` is added deep inside and taken off far outside.
std::vector<std::int8_t> WeighPixels(const CRLEImage& bordered, int main, int smooth)
{
    const size_t width = bordered.Width();
    std::vector<std::uint8_t> isBlack(width * bordered.Height());
    for (const CRLERow& row : bordered.Rows())
        for (const CRLERun run : row)
            std::fill_n(&isBlack[row.y * width + run.start], run.Length(), 1);
    // The loop below skips the first and last rows, so they keep this value, the one for a white
    // pixel without black neighbours. This needs a border of at least one pixel on each side.
    std::vector<std::int8_t> weights(isBlack.size(), static_cast<std::int8_t>(-main - smooth));
    // The border is wide and white, so the first and last rows need no look and the row ends do no harm. In eight bits,
    // as that is what vector instructions are fast at.
    const std::uint8_t* const black = isBlack.data();
    std::int8_t* const weight = weights.data();
    const auto edge = static_cast<std::int8_t>(main), deep = static_cast<std::int8_t>(main + smooth);
    for (size_t pixel = width, end = isBlack.size() - width; pixel < end; ++pixel) {
        const auto neighbours = static_cast<std::uint8_t>(black[pixel - 1] + black[pixel + 1] + black[pixel - width]
                                                          + black[pixel + width]);
        const std::int8_t inside = neighbours == 4 ? deep : edge;
        const std::int8_t outside = neighbours == 0 ? deep : edge;
        // With main 4 and smooth 5, a black pixel gets 9 if its four neighbours are black, else 4;
        // a white one gets -9 if none of them is, else -4.
        weight[pixel] = static_cast<std::int8_t>(black[pixel] ? inside : -outside);
    }
    return weights;
}

// Halving loses a bit: with a maxWeight of 9, a weight of 4 becomes level 6, which GreyToWeights
// turns into 3. The extremes, 9 and -9, come back unchanged.
CGreyBitmap WeightsToGrey(std::span<const std::int8_t> weights, const CCacheRasterLayout& layout, int maxWeight)
{
    CGreyBitmap grey(layout.GetWidth(), layout.GetHeight(), maxWeight);
    std::ranges::transform(weights, grey.Cells().begin(),
                           [maxWeight](int weight) { return static_cast<std::int16_t>((weight + maxWeight) / 2); });
    return grey;
}

// Undoes WeightsToGrey, provided that the bitmap still has maxWeight as its full scale.
std::vector<std::int8_t> GreyToWeights(const CGreyBitmap& grey)
{
    std::vector<std::int8_t> weights(grey.Cells().size());
    std::ranges::transform(grey.Cells(), weights.begin(),
                           [&](int level) { return static_cast<std::int8_t>(2 * level - grey.FullScale()); });
    return weights;
}

} // namespace

// Each side is cut on its own, so proportions may change, and smaller cells are not enlarged. The
// base line follows the height: 45 in a cell 60 high becomes 30.
CCellMeasures CCellMeasures::FitToRaster() const
{
    return { std::min(width, MaxRasterWidth), std::min(height, MaxRasterHeight),
             height > MaxRasterHeight ? baseLine * MaxRasterHeight / height : baseLine };
}

int CCellMeasures::GetHorizontalScale() const
{
    // A narrow cell is measured by a third of its height, so one 3 wide and 45 high counts as 15
    // wide.
    return GetScale(std::max(width, height / 3));
}

int CCellMeasures::GetVerticalScale() const
{
    return GetScale(height);
}

// Must apply the same limits as FitToRaster: the layout takes its size from there, but the weights
// are counted from this image.
CRLEImage ScaleToCacheRaster(const CMetricImage& cell)
{
    CRLEImage image = cell.image;
    if (image.Height() > MaxRasterHeight)
        image.ScaleHeight(MaxRasterHeight);
    if (image.Width() > MaxRasterWidth)
        image.ScaleWidth(MaxRasterWidth);
    return image;
}

// The sides of this layout's raster must not be zero, as the borders are divided by them. A border
// of 4 on a width of 16 becomes 6 on a width of 24, and none falls below 1.
CCacheRasterLayout CCacheRasterLayout::FitTo(const CCellMeasures& cell) const
{
    const CCellMeasures fitted = cell.FitToRaster();
    if (fitted.width == raster.width && fitted.height == raster.height)
        return *this;
    return { fitted, std::max(1, Vsk::RoundDivide(borderX * fitted.width, raster.width)),
             std::max(1, Vsk::RoundDivide(borderY * fitted.height, raster.height)) };
}

CCachePattern::CCachePattern(const CMetricImage& cell) : cell_(CCellMeasures::Of(cell))
{
    const CCellMeasures raster = cell_.FitToRaster();
    // A raster of 24 by 30 gets borders of 6 and 6, hence 36 by 42 in all. The largest, 80 by 40,
    // comes to 120 by 56, well within MaxSide.
    layout_ = { raster, std::max(4, raster.width / 4), std::max(3, raster.height / 5) };
    const CRLEImage bordered =
        ScaleToCacheRaster(cell).Pad(layout_.borderX, layout_.borderY, layout_.borderX, layout_.borderY);

    // Measured on the scaled image, so a large cell with thick strokes may count as narrow after
    // reduction.
    const bool isThick = EstimateStrokeThickness(bordered).thickness > ThicknessThreshold.Get();
    const int main = (isThick ? MainWeightThick : MainWeightNarrow).Get();
    const int smooth = (isThick ? SmoothWeightThick : SmoothWeightNarrow).Get();
    VSK_ASSERT(main > 0 && smooth >= 0 && smooth <= WeightLimit - main);
    maxWeight_ = main + smooth;
    SetWeights(WeighPixels(bordered, main, smooth));
}

CCachePattern::CCachePattern(const CCellMeasures& cell, const CCacheRasterLayout& layout, int maxWeight,
                             std::vector<std::int8_t> weights)
    : cell_(cell), layout_(layout.FitTo(cell)), maxWeight_(maxWeight)
{
    VSK_ASSERT(maxWeight > 0 && maxWeight <= WeightLimit
               && std::max(layout_.GetWidth(), layout_.GetHeight()) <= MaxSide);
    // Checked against the layout that came with the weights, not layout_, since they are not
    // resampled yet.
    VSK_ASSERT(std::ssize(weights) == std::int64_t{ layout.GetWidth() } * layout.GetHeight());
    if (layout_ != layout)
        weights =
            GreyToWeights(WeightsToGrey(weights, layout, maxWeight).Resize(layout_.GetWidth(), layout_.GetHeight()));
    SetWeights(std::move(weights));
}

void CCachePattern::SetWeights(std::vector<std::int8_t> weights)
{
    int total = 0;
    int magnitude = 0;
    for (const int weight : weights) {
        total += weight;
        magnitude += std::abs(weight);
    }
    // The sum of the positive weights alone, and below it that of the negative ones. Weights 9, 4,
    // -4, -9, -9 have total -9 and magnitude 35, which gives 13 and -22.
    bestScore_ = (total + magnitude) / 2;
    worstScore_ = (total - magnitude) / 2;
    weights_ = std::move(weights);
    // Zeros at the end let ReadAhead weights be read even from the last place; GetWeights leaves
    // them out.
    weights_.resize(weights_.size() + ReadAhead);
}

CGrayImage CCachePattern::Draw(int width, int height) const
{
    VSK_ASSERT(width > 0 && height > 0);
    // The raster stretched back to the proportions of the cell.
    const Vsk::rational tallness(std::int64_t{ layout_.GetHeight() } * cell_.height * layout_.raster.width,
                                 std::int64_t{ layout_.GetWidth() } * cell_.width * layout_.raster.height);
    // The picture touches the canvas on one axis and is centred on the other. With a tallness of 2
    // on 100 by 100 it fills the height and is 50 wide. Rounding up keeps a very thin side at one
    // pixel at least, and still within the canvas.
    const bool fillsWidth = tallness * width < height;
    const CGreyBitmap picture =
        WeightsToGrey(GetWeights(), layout_, maxWeight_)
            .WithFullScale(UINT8_MAX)
            .Resize(fillsWidth ? width : (height / tallness).Ceil(), fillsWidth ? (tallness * width).Ceil() : height);

    CGrayImage canvas(width, height, 0);
    for (int y = 0; y < picture.Height(); ++y) {
        const auto row = canvas.MutableRow((height - picture.Height()) / 2 + y).subspan((width - picture.Width()) / 2);
        for (int x = 0; x < picture.Width(); ++x)
            row[x] = static_cast<std::uint8_t>(picture.At(x, y));
    }
    return canvas;
}

} // namespace Kestrel
