#include "Lines/Binarization/ThresholdWeights.h"

#include "Platform/Vsk/Arithmetic.h"
#include "Platform/Vsk/Rational.h"

namespace Kestrel {

namespace {

constexpr std::int64_t Full = FullThresholdWeight;
constexpr std::int64_t Damped = 896;

// The outline that print has at the least, as a rule and at the most, in inches to the square inch.
constexpr Vsk::rational LeastOutline(200, 77);
constexpr Vsk::rational UsualOutline(4800, 77);
constexpr Vsk::rational MostOutline(12000, 77);

// The weight falls from full to damped between the first two, and from there to nothing.
constexpr int CalmFragmentation = 100;
constexpr int RestlessFragmentation = 150;
constexpr int HopelessFragmentation = 400;

std::int64_t CountEdges(Vsk::rational outline, std::int64_t area, std::int64_t resolution)
{
    return Vsk::CeilDivide(outline.Numerator() * area, outline.Denominator() * resolution);
}

// Numbers of separated pairs that an area of print has at the least, as a rule and at the most.
struct CEdgeCountLimits {
    CEdgeCountLimits(std::int64_t area, int resolution)
        : least(CountEdges(LeastOutline, area, resolution)),
          usual(CountEdges(UsualOutline, area, resolution)),
          most(CountEdges(MostOutline, area, resolution))
    {
    }

    bool AreAlike(std::int64_t a, std::int64_t b) const
    {
        const auto [low, high] = std::minmax(a, b);
        return high < usual || (low > usual && high <= most) || low > most;
    }

    std::int64_t least;
    std::int64_t usual;
    std::int64_t most;
};

// The mean difference of the separated pairs, from its first rise to its last fall.
CHistogram CalculateMeanContrasts(const CLevelStatistics& statistics, const CEdgeCountLimits& limits)
{
    const CHistogram& counts = statistics.edgeCounts;
    const auto least = static_cast<int>(limits.least);
    CHistogram contrasts(0, LevelCount);
    const int lastCounted = counts.FindLastAbove(LevelCount, 0, least);
    for (int level = counts.FindFirstAbove(0, LevelCount, least); level <= lastCounted; ++level)
        contrasts[level] = counts[level] == 0 ? 0 : static_cast<int>(Full * statistics.edgeSums[level] / counts[level]);

    const int first = contrasts.FindFirstRiseAbove(contrasts.FindFirstAbove(0, LevelCount, 0), LevelCount, 0);
    int last = contrasts.FindLastAbove(LevelCount, 0, 0);
    while (last >= 1 && contrasts[last] >= contrasts[last - 1])
        --last;
    for (int level = 0; level <= LevelCount; ++level)
        if (first >= last || level < first || level > last)
            contrasts[level] = 0;
    SmoothLevelTable(contrasts);
    return contrasts;
}

// The shares of the summed contrast and of the mean contrast, by the edges that each has at its best threshold.
struct CBlend {
    std::int64_t sum;
    std::int64_t mean;
};

CBlend ChooseBlend(std::int64_t edgesAtBestSum, std::int64_t edgesAtBestMean, const CEdgeCountLimits& limits)
{
    if (edgesAtBestSum == 0 && edgesAtBestMean == 0)
        return { 1, 0 };
    if (limits.AreAlike(edgesAtBestSum, edgesAtBestMean))
        return { 2 * edgesAtBestSum, edgesAtBestMean };
    if (edgesAtBestSum < edgesAtBestMean)
        return { 4 * edgesAtBestSum, edgesAtBestMean };
    return { edgesAtBestSum, 4 * edgesAtBestMean };
}

// Text covers between a ninth and two sevenths of its line.
std::int64_t WeighCoverage(std::int64_t white, std::int64_t black)
{
    const auto [less, more] = std::minmax(white, black);
    return 8 * less > more && 5 * less < 2 * more ? Full : Damped;
}

std::int64_t WeighFragmentation(int fragmentation)
{
    if (fragmentation < RestlessFragmentation)
        return Full
               - (Full - Damped) * std::max(fragmentation - CalmFragmentation, 0)
                     / (RestlessFragmentation - CalmFragmentation);
    return Damped * std::max(HopelessFragmentation - fragmentation, 0)
           / (HopelessFragmentation - RestlessFragmentation);
}

std::int64_t WeighEdgeCount(std::int64_t count, const CEdgeCountLimits& limits)
{
    if (count > limits.most)
        return 0;
    if (count < limits.usual)
        return Full + Vsk::CeilDivide((Damped - Full) * count, Full) * Full / limits.usual;
    if (count == limits.most)
        return Damped;
    return Vsk::CeilDivide((count - limits.most) * Damped, Full) * Full / (limits.usual - limits.most);
}

} // namespace

CHistogram CalculateThresholdWeights(const CLevelStatistics& statistics, std::int64_t area, int resolution)
{
    VSK_ASSERT(area > 0 && resolution > 0);
    const CEdgeCountLimits limits(area, resolution);
    const CHistogram& sums = statistics.edgeSums;
    const CHistogram means = CalculateMeanContrasts(statistics, limits);
    const int bestBySum = sums.FindMaxInRange(0, LevelCount);
    const int bestByMean = means.FindMaxInRange(0, LevelCount);
    const CBlend blend = ChooseBlend(statistics.edgeCounts[bestBySum], statistics.edgeCounts[bestByMean], limits);
    const auto shareOf = [&](std::int64_t share, int value, int best) {
        const double whole = static_cast<double>(blend.sum + blend.mean) * best;
        return whole == 0 ? 0 : static_cast<std::int64_t>(static_cast<double>(Full * share) * value / whole);
    };

    CHistogram weights(0, DarkestLevel);
    const bool hasEdges = statistics.edgeCounts.Total() != 0;
    const int allPixels = statistics.pixels.Total();
    for (int level = 0, white = 0; level < LevelCount; white += statistics.pixels[level++]) {
        const std::int64_t contrast =
            shareOf(blend.sum, sums[level], sums[bestBySum]) + shareOf(blend.mean, means[level], means[bestByMean]);
        const std::int64_t calm = WeighEdgeCount(statistics.edgeCounts[level], limits)
                                  * WeighFragmentation(statistics.fragmentation[level]) / Full;
        const std::int64_t likeness = calm * WeighCoverage(white, allPixels - white) / Full;
        weights[level] = static_cast<int>(hasEdges ? Vsk::CeilDivide(contrast * likeness, Full) : Full);
    }
    SmoothLevelTable(weights);
    return weights;
}

} // namespace Kestrel
