/*
 * Turns a cell's size and its place on the line into ranges on a common scale, which geometry
 * patterns are then matched against. GetGeometryRawValues takes the pixel measures, and
 * CalculateGeometryFeatures sets them against the line's low, typical and high records. A record
 * or depth that is not measured leaves its features unmeasured instead of giving a guess.
 * BuildGeometryFeatures joins the two steps and caches the outcome in the cell, while
 * ConvertToGeometryScale puts plain percentages on the same scale.
 */
#include "Cjk/Geometry/GeometryFeatures.h"

#include "Images/Cell/RecognizerImage.h"
#include "Platform/Vsk/Arithmetic.h"

#include <algorithm>
#include <cmath>

namespace Kestrel {

namespace {

using Vsk::RoundDivideAwayFromZero;

// The value of a size that equals the line's.
constexpr std::int64_t Unit = 50;
// Sizes beyond 5.1 times the line's all end up here.
constexpr int MaxValue = 255;
constexpr std::int64_t RatioUnit = 1024;

// Of the middle, the far edge and the near edge, when they lie on the base line.
constexpr int PositionBases[] = { 75, 50, 125 };

// Clamps before narrowing, so that a large 64-bit value cannot wrap into the range.
int ToScale(std::int64_t value)
{
    return static_cast<int>(std::clamp<std::int64_t>(value, 0, MaxValue));
}

// Ratios from a twentieth to twenty, in steps of three per cent.
int LogIndex(std::int64_t ratio)
{
    // The table has 203 entries, so an index runs from 0 to 203 and fits the scale. A ratio of
    // one, 1024, gives 102.
    static const std::vector<int> steps = [] {
        std::vector<int> values;
        for (double x = 0.05; x < 20; x *= 1.03)
            values.push_back(static_cast<int>(std::lround(x * RatioUnit)));
        return values;
    }();
    return static_cast<int>(std::ranges::upper_bound(steps, ratio) - steps.begin());
}

// A divisor below 1 gives a ratio beyond the table, which LogIndex turns into its top step.
std::int64_t Ratio(std::int64_t dividend, std::int64_t divisor)
{
    return divisor < 1 ? INT_MAX : RoundDivideAwayFromZero(RatioUnit * dividend, divisor);
}

// Weights are percentages: 80 and 50 give 40.
int JointWeight(const CCjkSizeRange& first, const CCjkSizeRange& second)
{
    return RoundDivideAwayFromZero(first.weight * second.weight, 100);
}

CCjkSizeRange MeasureSize(int size, const CCjkSizeRange& line)
{
    if (!line.IsMeasured())
        return {};
    VSK_ASSERT(line.IsOrdered() && line.typical > 0);
    const auto against = [size](int reference) {
        return reference < 1 ? MaxValue : ToScale(RoundDivideAwayFromZero(Unit * size, reference));
    };
    // The ends swap, because a larger reference makes the same size smaller. A size of 30 against
    // a line of 25, 30 and 40 gives the range 38, 50, 60.
    return { against(line.high), against(line.typical), against(line.low), line.weight };
}

// Gives base plus 50 times the offset over the typical size, so an offset of 32 with size 40 and
// base 50 gives 90. The ends use a linear estimate of what a shift of the base line and a change
// of size do to that quotient.
CCjkSizeRange MeasurePosition(int offset, int base, const CCjkSizeRange& baseLine, const CCjkSizeRange& size)
{
    const std::int64_t unit = size.typical;
    const auto place = [&](int baseLineValue, int sizeValue) {
        const std::int64_t error = (baseLineValue - baseLine.typical) * unit - (sizeValue - unit) * offset;
        return ToScale(base + RoundDivideAwayFromZero(Unit * (unit * offset + error), unit * unit));
    };
    // Above the base line a larger size lowers the value, below it raises it, so the size that
    // belongs to each end depends on the sign of the offset.
    const bool isAbove = offset > 0;
    return { place(baseLine.low, isAbove ? size.high : size.low), place(baseLine.typical, size.typical),
             place(baseLine.high, isAbove ? size.low : size.high), JointWeight(size, baseLine) };
}

// Writes three features in a row, so the enumeration must keep each middle, far edge and near edge
// together, in the order of PositionBases.
void MeasurePositions(CCjkSizeRange* features, std::optional<int> depth, int extent, const CCjkSizeRange& baseLine,
                      const CCjkSizeRange& size)
{
    if (!depth || !baseLine.IsMeasured() || !size.IsMeasured())
        return;
    const int points[] = { extent / 2, extent, 0 };
    for (int i = 0; i < std::ssize(points); ++i)
        features[i] = MeasurePosition(points[i] - *depth, PositionBases[i], baseLine, size);
}

CCjkSizeRange MeasureRelativeAspect(std::int64_t aspect, const CCjkSizeRange& width, const CCjkSizeRange& height)
{
    const auto against = [aspect](std::int64_t lineAspect) {
        return lineAspect < 1 ? MaxValue : LogIndex(Ratio(aspect, lineAspect));
    };
    return { against(Ratio(width.high, height.low)), against(Ratio(width.typical, height.typical)),
             against(Ratio(width.low, height.high)), JointWeight(width, height) };
}

} // namespace

CGeometryRawValues GetGeometryRawValues(const CMetricImage& cell)
{
    CGeometryRawValues values{ cell.Width(), cell.Height() };
    // At most one of the two depths is set, so a cell has positions either on a line or in a
    // column.
    if (!cell.lineGeometry.isVerticalLine)
        values.depth = cell.Height() - cell.baseLineOffset;
    else if (cell.baseColumn != CMetricImage::Unset)
        values.columnDepth = cell.Width() - cell.baseColumn;
    return values;
}

CGeometryFeatures CalculateGeometryFeatures(const CGeometryRawValues& cell, const CCjkLineGeometryInfo& line)
{
    using enum GeometryFeature;
    const CCjkSizeRange width = SelectRecord(line, CjkRecord::Width);
    const CCjkSizeRange height = SelectRecord(line, CjkRecord::Height);
    const CCjkSizeRange units = SelectRecord(line, CjkRecord::Reserved);
    const CCjkSizeRange bottom = SelectRecord(line, CjkRecord::Bottom);

    CGeometryFeatures features{};
    const auto at = [&](GeometryFeature feature) -> CCjkSizeRange& { return features[static_cast<int>(feature)]; };
    at(Height) = MeasureSize(cell.height, height);
    at(Width) = MeasureSize(cell.width, width);
    at(HeightInUnits) = MeasureSize(cell.height, units);
    at(WidthInUnits) = MeasureSize(cell.width, units);
    MeasurePositions(&at(Middle), cell.depth, cell.height, bottom, height);
    MeasurePositions(&at(MiddleInUnits), cell.depth, cell.height, bottom, units);
    MeasurePositions(&at(ColumnMiddle), cell.columnDepth, cell.width, SelectRecord(line, CjkRecord::Side), width);
    if (width.IsMeasured() && height.IsMeasured()) {
        const std::int64_t aspect = Ratio(cell.width, std::max(cell.height, 1));
        const int step = LogIndex(aspect);
        at(RelativeAspect) = MeasureRelativeAspect(aspect, width, height);
        // The cell's own aspect has no range from the line, so it gets one step, three per cent,
        // to either side.
        at(Aspect) = { step - 1, step, step + 1, JointWeight(width, height) };
    }
    VSK_ASSERT(std::ranges::all_of(features, &CCjkSizeRange::IsOrdered));
    return features;
}

const CGeometryFeatures& BuildGeometryFeatures(const CRecognizerImage& cell)
{
    const CMetricImage& image = cell.GetMetricImage();
    VSK_ASSERT(image.lineGeometry.data != nullptr);
    return cell.Cached<CGeometryFeatures>([&] {
        return image.IsEmpty() ? CGeometryFeatures{}
                               : CalculateGeometryFeatures(GetGeometryRawValues(image), image.lineGeometry);
    });
}

int ConvertToGeometryScale(int percent, GeometryFeature feature)
{
    if (feature == GeometryFeature::RelativeAspect || feature == GeometryFeature::Aspect)
        return LogIndex(Ratio(percent, 100));
    // Sizes come before Middle and start from 0; the positions repeat in threes. So 70 per cent is
    // 35 for Height, and 90 per cent is 95 for Top.
    const int position = static_cast<int>(feature) - static_cast<int>(GeometryFeature::Middle);
    const int base = position < 0 ? 0 : PositionBases[position % std::size(PositionBases)];
    return ToScale(base + RoundDivideAwayFromZero(Unit * percent, 100));
}

} // namespace Kestrel
