#include "Lines/Binarization/GlobalThreshold.h"

#include "Lines/Binarization/StripCell.h"

namespace Kestrel {

namespace {

// Between the level with the most edges and the first peak of the contrast, where the image is least shattered.
int FindLevelByEdges(const CLevelStatistics& statistics)
{
    const CHistogram& fragmentation = statistics.fragmentation;
    const int mostEdges = statistics.edgeCounts.FindMaxInRange(0, LevelCount);
    const int contrastPeak = statistics.edgeSums.FindNextPeak(0, LevelCount);
    const int darkestCalm = fragmentation.FindPrevValley(mostEdges, LevelCount);
    if (darkestCalm >= contrastPeak)
        return std::min((mostEdges + contrastPeak) / 2, DarkestLevel);
    const int calmest = fragmentation.FindMinInRange(mostEdges, contrastPeak);
    return calmest < contrastPeak ? calmest : darkestCalm;
}

// As a cell of a line is judged, but without neighbours.
int FindLevelByClusters(CStripCell& cell)
{
    cell.FindClustersAndNoise(ClusterSearch::WholeImage);
    cell.LabelByLevel();
    if (const std::optional<int> threshold = cell.FindContrastThreshold(&CCluster::byLevel))
        cell.TryThreshold(*threshold);

    for (CCluster& cluster : cell.clusters)
        cluster.verdict = cluster.byLevel;
    cell.LabelByThreshold(&CCluster::verdict);
    cell.normal = cell.FindThresholdBetweenClusters().value_or(cell.normal);

    if (cell.LeaveNoise() && !cell.statistics.HasPixelsFrom(cell.normal))
        return cell.statistics.pixels.FindLastAbove(cell.normal, 0, 0);
    return cell.normal;
}

} // namespace

std::optional<int> FindGlobalThreshold(const CGrayImage& image, BinarizationMode mode)
{
    CStripCell whole(image, 0, image.Width(), image.Width());
    const int level =
        mode == BinarizationMode::Simple ? FindLevelByEdges(whole.statistics) : FindLevelByClusters(whole);
    return level == CCellThresholds::None ? std::nullopt : std::optional(DarknessPerLevel * level);
}

} // namespace Kestrel
