/*
 * Pins down the numeric helpers behind image statistics: searches in histograms, removal of
 * outliers, curves made of straight pieces, and even division of a length. The cases centre on
 * ties, empty ranges, values beyond the ends and rounding, where a small change in the code would
 * go unnoticed elsewhere.
 */
#include "Images/Statistics/DynamicHistogram.h"
#include "Images/Statistics/EvenDistribution.h"
#include "Images/Statistics/Histogram.h"
#include "Images/Statistics/PiecewiseLinear.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// Bin i holds counts[i], so the positions that the searches return can be read as indexes into the
// list. The list must not be empty, or the range would end before it starts.
CHistogram HistogramOf(const std::vector<int>& counts)
{
    CHistogram histogram(0, static_cast<int>(counts.size()) - 1);
    std::ranges::copy(counts, histogram.Counters().begin());
    return histogram;
}

TEST(Histogram, SearchesEndAtTheFarSideOfAPlateau)
{
    // Searches clip their range to the bins. When nothing is found, they return the place just
    // beyond the last bin looked at: 6 going up and -1 going down. The mean of a range without
    // counts is its middle, here -3.5, rounded to -4.
    const CHistogram histogram = HistogramOf({ 5, 3, 3, 6, 6, 2 });
    EXPECT_EQ(histogram.FindNextValley(0, 100), 2);
    EXPECT_EQ(histogram.FindPrevValley(0, 4), 1);
    EXPECT_EQ(histogram.FindNextPeak(0, 100), 4);
    EXPECT_EQ(histogram.FindMaxInRange(-5, 100), 3);
    EXPECT_EQ(histogram.FindLastMaxInRange(-5, 100), 4);
    EXPECT_EQ(histogram.FindFirstBelow(0, 100, 1), 6);
    EXPECT_EQ(histogram.FindLastAbove(5, 0, 6), -1);
    EXPECT_EQ(histogram.MeanInRange(1, 2), 1.5);
    EXPECT_EQ(histogram.MeanInRange(-5, -2), -4);
}

TEST(Histogram, TheValleyAfterThePeakMustBeDeepAndFollowedByARealRise)
{
    EXPECT_EQ(HistogramOf({ 200, 90, 30, 5, 1, 50 }).FindValleyAfterPeak(), 4);
    // The dip at 60 is too shallow and the rise from 20 to 25 falls back at once, so the search
    // goes on to 5. In the next case the climb from 20 lasts three bins and is accepted, though a
    // deeper dip follows.
    EXPECT_EQ(HistogramOf({ 200, 60, 70, 20, 25, 5, 40 }).FindValleyAfterPeak(), 5);
    EXPECT_EQ(HistogramOf({ 200, 20, 21, 22, 23, 5, 40 }).FindValleyAfterPeak(), 1);
}

TEST(DynamicHistogram, GrowsBothWaysAndDropsOutliers)
{
    CDynamicHistogram histogram;
    for (const int value : { 2, -1, -2, 900, -2, -1, -700 })
        histogram.Add(value);
    // This takes away 900 and 2, and the next line -700, which leaves -2, -2, -1, -1. Their mean
    // of -1.5 is rounded to -2, and their squares add up to 10.
    histogram.RemoveHighest(2);
    histogram.RemoveLowest(1);
    EXPECT_EQ(std::pair(histogram.Minimum(), histogram.Maximum()), std::pair(-2, -1));
    EXPECT_EQ(histogram.GetMean(), -2);
    EXPECT_EQ(histogram.GetSecondMoment(-1000, 1000, 0), 10);
    histogram.RemoveLowest(4);
    EXPECT_TRUE(histogram.IsEmpty());
}

TEST(PiecewiseLinear, GoesBothWays)
{
    constexpr CCurvePoint falling[] = { { 0, 200 }, { 10, 100 }, { 20, 100 }, { 23, 0 } };
    for (const auto [x, y] : { CCurvePoint{ -3, 200 }, { 3, 170 }, { 21, 67 }, { 99, 0 } })
        EXPECT_EQ(InterpolatePiecewiseLinear(x, falling), y);
    // A flat piece has no single inverse: 100 is reached from 10 to 20, and the middle is
    // returned. Values beyond the curve give its nearer end.
    for (const auto [x, y] : { CCurvePoint{ 0, 500 }, { 3, 170 }, { 15, 100 }, { 23, -1 } })
        EXPECT_EQ(InvertPiecewiseLinear(y, falling), x);
}

TEST(EvenDistribution, RoundsEveryBoundary)
{
    // The exact boundaries are 0, 1.67, 3.33 and 5. With more parts than units some parts are
    // empty, as between the two ones in the next case.
    EXPECT_THAT(DistributeEvenly(5, 3), ElementsAre(0, 2, 3, 5));
    EXPECT_THAT(DistributeEvenly(3, 5), ElementsAre(0, 1, 1, 2, 2, 3));
}

} // namespace
} // namespace Kestrel
