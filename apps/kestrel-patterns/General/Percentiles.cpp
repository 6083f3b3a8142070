/*
 * Fits percentile thresholds to measured distances and joins them to a line from percentile to
 * quality. Calibrate collects the distances of the chosen graphemes' samples from the learner's
 * standings, lets FitPercentiles make the table, and returns it with the learner's patterns, whose
 * candidate bound is read off that same table.
 */
#include "General/Percentiles.h"

#include <algorithm>
#include <cstdio>

namespace Kestrel {

CPercentileTable FitPercentiles(std::vector<int> distances, std::vector<CCurvePoint> qualityLine)
{
    constexpr CPercentileTable::Row Percents = { 2, 10, 20, 30, 40, 50, 60, 70, 80, 90, 94, 97 };
    CPercentileTable table;
    table.SetQualityLine(std::move(qualityLine));
    if (distances.empty())
        return table;

    std::ranges::sort(distances);
    CPercentileTable::Thresholds thresholds{};
    // No percentage reaches 100, so the index stays in range: 200 samples put the 97th percentile
    // at index 194. Each threshold is at least one above the last, so that equal distances still
    // give rising steps.
    for (size_t i = 0; i < Percents.size(); ++i)
        thresholds[i + 1] = std::max(distances[distances.size() * Percents[i] / 100], thresholds[i] + 1);
    thresholds.back() = thresholds[Percents.size()] + 1;
    table.SetThresholds(thresholds);
    table.SetDefaultRow(Percents);
    return table;
}

CUniversalPatternsWithPercentile Calibrate(const CGeneralSamples& samples, const CUniversalLearner& learner,
                                           const CGridSet& graphemes, int typicalQuality, const std::string& title)
{
    // The percentile 130 stands for nearly twice the distance of the 97th.
    std::vector<CCurvePoint> line = { { 0, 2 },     { 50, 0 },    { 90, -3 },   { 97, -6 },
                                      { 110, -14 }, { 130, -30 }, { 160, -50 }, { 255, -70 } };
    // With a typical quality of 53, the median gets 53 and the 97th percentile 47.
    for (CCurvePoint& point : line)
        point.y += typicalQuality;

    std::vector<int> distances;
    int wrong = 0;
    for (size_t grapheme = 0; grapheme < samples.Graphemes().size(); ++grapheme) {
        if (!graphemes.Has(samples.Graphemes()[grapheme].grid))
            continue;
        for (size_t sample = samples.First(grapheme); sample < samples.End(grapheme); ++sample) {
            const CSampleStanding& standing = learner.Standings()[sample];
            distances.push_back(standing.ownDistance);
            // A tie with a rival counts as misread.
            wrong += standing.rivalDistance <= standing.ownDistance;
        }
    }
    const CPercentileTable table = FitPercentiles(distances, std::move(line));
    const auto at = [&](int percent) { return table.PercentToDistance(percent, table.DefaultRow()); };
    std::fprintf(stderr, "%s: %d graphemes, %zu samples, %d misread; 10%% within %d, 50%% %d, 90%% %d, 97%% %d\n",
                 title.c_str(), graphemes.GetCount(), distances.size(), wrong, at(10), at(50), at(90), at(97));
    constexpr int HopelessPercent = 150;
    // The bound is taken well past 97, the highest percentage fitted, but stays below MaxDistance.
    return { learner.MakeHolder(graphemes, std::min(at(HopelessPercent), MaxDistance - 1)), table };
}

} // namespace Kestrel
