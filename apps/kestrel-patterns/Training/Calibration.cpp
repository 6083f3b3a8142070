/*
 * Derives store tables from quantiles of the training samples, grapheme by grapheme. Geometry
 * limits come from the two tails of each measure, and distance thresholds from evenly spaced
 * quantiles.
 */
#include "Training/Calibration.h"

namespace Kestrel {
namespace {

// A range leaves out this share of the samples at either end, and then grows by the margin, in percent.
constexpr float OutlierShare = 0.004F;
constexpr int RangeMargin = 4;

} // namespace

void FitGeometry(CGeometryTable& table, const CGridSet& graphemes, std::span<const CSample> samples,
                 CCellGeometry CSample::*geometry)
{
    for (const auto& [grid, letters] : GroupLetters(samples)) {
        if (!graphemes.Has(grid))
            continue;
        CGeometryRanges ranges;
        for (int measure = 0; measure < GeometryMeasureCount; ++measure) {
            std::vector<int> values;
            for (const CSample& sample : letters)
                values.push_back((sample.*geometry)[measure]);
            // With quantiles of 20 and 90 the range becomes 16 to 94.
            ranges[measure] = { GetQuantile(values, OutlierShare) - RangeMargin,
                                GetQuantile(values, 1 - OutlierShare) + RangeMargin };
        }
        table.Set(grid, ranges);
    }
}

void FitNormalizedWeights(CNormalizedWeights& weights, const CLetterDistances& distances)
{
    for (const auto& [grid, ofGrapheme] : distances) {
        CNormalizedWeightsTable table;
        int previous = 0;
        for (size_t i = 0; i < table.thresholds.size(); ++i) {
            // Thresholds must rise strictly, even where many distances are equal: quantiles of 5,
            // 5, 5 are stored as 5, 6, 7. The first is at least 1, and the last aims at the
            // largest distance.
            previous = std::max(previous + 1, GetQuantile(ofGrapheme, (i + 1.F) / table.thresholds.size()));
            table.thresholds[i] = static_cast<int16_t>(previous);
        }
        weights.Set(grid, table);
    }
}

} // namespace Kestrel
