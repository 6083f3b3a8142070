/*
 * Treats the whole image as a single strip cell and derives one level from it, either by the
 * simple choice or from its clusters, then turns the level into a darkness.
 */
#include "Lines/Binarization/GlobalThreshold.h"

#include "Lines/Binarization/CellThresholds.h"

namespace Kestrel {

namespace {

// As a cell of a line is judged, but without neighbours.
int FindLevelByClusters(CStripCell& cell)
{
    cell.FindClustersAndNoise(ClusterSearch::WholeImage);
    cell.LabelByLevel();
    if (const std::optional<int> threshold = cell.FindContrastThreshold(&CLevelCluster::byLevel))
        cell.TryThreshold(*threshold);

    // No neighbours can vote here, so the label by level stands in as the verdict before the
    // clusters are labelled by threshold.
    for (CLevelCluster& cluster : cell.clusters)
        cluster.verdict = cluster.byLevel;
    cell.LabelByThreshold(&CLevelCluster::verdict);
    cell.normal = cell.FindThresholdBetweenClusters().value_or(cell.normal);

    // Falls back to the darkest level in use when nothing reaches the threshold, so that some
    // pixels still turn black.
    if (cell.LeaveNoise() && !cell.statistics.HasPixelsFrom(cell.normal))
        return cell.statistics.pixels.FindLastAbove(cell.normal, 0, 0);
    return cell.normal;
}

} // namespace

std::optional<int> FindGlobalThreshold(const CGrayImage& image, BinarizationMode mode)
{
    CStripCell whole(image, 0, image.Width(), image.Width());
    const int level =
        mode == BinarizationMode::Simple ? ChooseSimpleThresholds(whole.statistics).normal : FindLevelByClusters(whole);
    // None is tested before scaling; an ordinary level of 20 becomes a darkness of 80.
    return level == CCellThresholds::None ? std::nullopt : std::optional(DarknessPerLevel * level);
}

} // namespace Kestrel
