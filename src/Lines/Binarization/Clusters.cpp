/*
 * Cuts the histogram of flat pairs at its minima and makes a cluster with a trimmed core of each
 * stretch between two of them. FindClusters first gives up on images with too little flat area,
 * then builds the clusters and merges those that form one hump. Small ones are dropped only after
 * that, so a hump split in two is weighed as a whole. FindCounterpart is a separate step that
 * matches a cluster to another list by the means.
 */
#include "Lines/Binarization/Clusters.h"

#include "Lines/Binarization/LevelStatistics.h"

#include <cmath>

namespace Kestrel {

namespace {

constexpr std::size_t MaxClusters = 4;
// A cluster holds at least this part of all flat pairs.
constexpr int SmallestShare = 40;

std::vector<int> FindMinima(const CHistogram& counts, ClusterSearch search)
{
    std::vector<int> minima{ 0 };
    if (search == ClusterSearch::WholeImage) {
        while (minima.back() < DarkestLevel)
            minima.push_back(counts.FindNextValley(minima.back(), DarkestLevel));
        return minima;
    }
    // Equal neighbours pass too, so counts of 5, 2, 2, 5 give two adjacent minima; FindClusters
    // skips such a pair, as no level lies between them.
    for (int level = 1; level < DarkestLevel; ++level)
        if (counts[level] <= std::min(counts[level - 1], counts[level + 1]))
            minima.push_back(level);
    minima.push_back(DarkestLevel);
    return minima;
}

// The core is where the hump stands higher than a quarter of the way from its foot to its peak.
CLevelCluster MakeCluster(const CHistogram& counts, int outerLow, int outerHigh, ClusterSearch search)
{
    const int peak = counts.FindMaxInRange(outerLow, outerHigh);
    const auto quarterAbove = [&](int foot) { return counts[foot] + (counts[peak] - counts[foot]) / 4; };
    const bool keepsPeak = search == ClusterSearch::WholeImage;
    // A peak on the outer minimum would have to exceed its own count, so the whole-image search
    // takes it as the end of the core directly.
    int low = keepsPeak && peak == outerLow ? peak : counts.FindFirstAbove(outerLow, peak, quarterAbove(outerLow));
    int high = keepsPeak && peak == outerHigh ? peak : counts.FindLastAbove(outerHigh, peak, quarterAbove(outerHigh));
    if (low > high) {
        low = outerLow;
        high = outerHigh;
    }
    return { .low = low,
             .high = high,
             .outerLow = outerLow,
             .outerHigh = outerHigh,
             .area = counts.SumInRange(low, high),
             .mean = static_cast<int>(std::lround(counts.MeanInRange(low, high))),
             .peakCount = counts[counts.FindMaxInRange(low, high)] };
}

bool AreOneHump(const CHistogram& counts, const CLevelCluster& lighter, const CLevelCluster& darker)
{
    // With peaks of 60 and 90 and outer feet of 15 and 12, the dip must be less than (60 - 15) / 3
    // = 15 deep: a count of 50 at the end of the lighter core passes, 45 does not.
    const int lowerPeak = std::min(lighter.peakCount, darker.peakCount);
    const int higherFoot = std::max(counts[lighter.low], counts[darker.high]);
    return darker.low - lighter.high < 3 && lowerPeak - counts[lighter.high] < (lowerPeak - higherFoot) / 3;
}

int AreaAboveFloor(const CHistogram& counts, const CLevelCluster& cluster)
{
    const bool isAtEnd = cluster.outerLow == 0 || cluster.outerHigh == DarkestLevel;
    const int floor = isAtEnd ? 0 : std::min(counts[cluster.outerLow], counts[cluster.outerHigh]);
    // The floor is taken off a core widened by one level on either side: levels 10 to 14 with an
    // area of 100 and a floor of 3 keep 100 - 7 * 3 = 79.
    return cluster.area - (std::min(cluster.high + 1, DarkestLevel) - std::max(cluster.low - 1, 0) + 1) * floor;
}

} // namespace

std::vector<CLevelCluster> FindClusters(const CHistogram& flatPairs, std::int64_t area, ClusterSearch search)
{
    const int minArea = flatPairs.Total() / SmallestShare;
    const bool hasFlatAreas =
        search == ClusterSearch::WholeImage ? flatPairs.Total() >= area / 10 : minArea >= area / (10 * SmallestShare);
    if (!hasFlatAreas)
        return {};

    std::vector<CLevelCluster> clusters;
    const std::vector<int> minima = FindMinima(flatPairs, search);
    for (std::size_t i = 1; i < minima.size(); ++i)
        if (minima[i] > minima[i - 1] + 1)
            clusters.push_back(MakeCluster(flatPairs, minima[i - 1], minima[i], search));
    // From dark to light, so that a merged cluster is compared next with its lighter neighbour,
    // and erasing does not shift the indexes still to come.
    for (auto i = std::ssize(clusters) - 1; i > 0; --i) {
        if (AreOneHump(flatPairs, clusters[i - 1], clusters[i])) {
            clusters[i - 1] = MakeCluster(flatPairs, clusters[i - 1].low, clusters[i].high, search);
            clusters.erase(clusters.begin() + i);
        }
    }
    std::erase_if(clusters, [&](const CLevelCluster& cluster) {
        return cluster.Width() == 0 || AreaAboveFloor(flatPairs, cluster) < minArea;
    });
    while (clusters.size() > MaxClusters)
        clusters.erase(std::ranges::min_element(clusters, {}, &CLevelCluster::area));
    return clusters;
}

const CLevelCluster* FindCounterpart(const CLevelCluster& cluster, const std::vector<CLevelCluster>& others)
{
    const auto distance = [&](const CLevelCluster& other) { return std::abs(other.mean - cluster.mean); };
    const auto nearest = std::ranges::min_element(others, {}, distance);
    // The result points into `others`, so it lasts only as long as that vector is unchanged.
    return nearest != others.end() && 2 * distance(*nearest) < cluster.Width() ? &*nearest : nullptr;
}

} // namespace Kestrel
