/*
 * Gives the cells of a strip their normal, light and dark thresholds, where a pixel at or above
 * the threshold is ink. The levels of a cell are grouped into clusters and labelled, and the
 * normal threshold is then sought from the firmest evidence to the weakest: contrast, the verdicts
 * on the clusters, the neighbours, a guess. Thresholds found early label their clusters, which
 * helps to judge the cells still without one. Light and dark thresholds follow once the normal
 * ones are settled, and the strip is evened out last. The cells are changed in place and must
 * stand in their order along the strip, because labels and thresholds pass between neighbours.
 */
#include "Lines/Binarization/CellThresholds.h"

#include "Images/Statistics/Median.h"
#include "Lines/Binarization/ClusterLabels.h"
#include "Lines/Binarization/LevelSegments.h"
#include "Lines/Binarization/StripConsensus.h"
#include "Platform/Vsk/Arithmetic.h"
#include "Platform/Vsk/Setup.h"

#include <cstdlib>
#include <utility>

namespace Kestrel {

namespace {

const Vsk::CCacheSetup<bool> FitToSingleCluster("Kestrel\\Binarizer", "FitToSingleCluster", false);

using Cells = std::span<CStripCell>;

// A guess never makes paper this light black, and ink this dark is never given up.
constexpr int LightestGuess = 12;
constexpr int SureInkLevel = 46;

// Moves a threshold towards the cell's only cluster while that adds little to the minority and to its outline.
int FitToCluster(const CStripCell& cell, int threshold)
{
    const CLevelCluster& cluster = cell.clusters.front();
    const CLevelStatistics& statistics = cell.statistics;
    const int step = threshold < cluster.low ? 1 : -1;
    const int stop = step > 0 ? cluster.low : cluster.high;
    const int white = statistics.pixels.SumInRange(0, threshold - 1);
    int minority = step > 0 ? white : statistics.pixels.Total() - white;
    // Nothing moves when the threshold already lies within the cluster, or when the minority makes
    // up a ninth of the pixels or more.
    if ((stop - threshold) * step <= 0 || 9 * minority >= statistics.pixels.Total())
        return threshold;

    // The limits are 1.4 times the minority and 1.5 times the edge count, rounded up: the loop
    // ends once 20 pixels have become 28, or 30 edges 45. Without a minority it does not start, as
    // 0 < 0 fails.
    const int maxMinority = Vsk::CeilDivide(14 * minority, 10);
    const int maxEdges = Vsk::CeilDivide(15 * statistics.edgeCounts[threshold], 10);
    while (threshold != stop && minority < maxMinority && statistics.edgeCounts[threshold] < maxEdges) {
        threshold += step;
        minority += statistics.pixels[threshold];
    }
    // A threshold that got as far as the cluster steps back by one level, so that it does not cut
    // into it: coming from above, a cluster that ends at 20 gives 21.
    return threshold == stop ? stop - step : threshold;
}

void ChooseByContrast(CStripCell& cell)
{
    // Under two thirds of the row length, so below 20 columns for a length of 30, contrast is not
    // asked and the cell is left to the later steps.
    const bool isTooNarrow = 3 * cell.width < 2 * ScaleToGrayRowLength(cell.resolution);
    const std::optional<int> threshold =
        isTooNarrow ? std::nullopt : cell.FindContrastThreshold(&CLevelCluster::byLevelSpread);
    if (threshold)
        cell.TryThreshold(FitToSingleCluster.Get() && cell.clusters.size() == 1 ? FitToCluster(cell, *threshold)
                                                                                : *threshold);
}

int ThresholdAbove(const CLevelCluster& cluster)
{
    return std::min(cluster.outerHigh + 1, DarkestLevel);
}

enum class Evidence { BothSides, OneSide };

std::optional<int> FindThresholdByVerdicts(const CStripCell& cell, Evidence enough)
{
    if (const std::optional<int> between = cell.FindThresholdBetweenClusters())
        return between;
    if (cell.clusters.empty())
        return {};

    const CLevelCluster& lightest = cell.clusters.front();
    const CLevelCluster& darkest = cell.clusters.back();
    if (enough == Evidence::OneSide && darkest.verdict == Label::Background)
        return ThresholdAbove(darkest);
    if (enough == Evidence::OneSide && lightest.verdict == Label::Ink)
        return lightest.outerLow;
    const auto isOpen = [&](const CLevelCluster& cluster) {
        return cluster.verdict == Label::None && !cell.IsNoisy(cluster);
    };
    // Either result parts the two clusters, and their areas decide where in the gap. With the
    // light one reaching up to 12 and the dark one starting at 30, a smaller dark cluster gives
    // 13, otherwise the threshold is 30.
    if (cell.clusters.size() == 2 && isOpen(lightest) && isOpen(darkest))
        return darkest.area < lightest.area ? ThresholdAbove(lightest) : darkest.outerLow;
    return {};
}

void ChooseByVerdicts(Cells cells, Evidence enough)
{
    for (CStripCell& cell : cells) {
        if (!cell.HasThreshold())
            cell.normal = FindThresholdByVerdicts(cell, enough).value_or(CCellThresholds::None);
        cell.LabelByThreshold(&CLevelCluster::verdict);
    }
}

// Whether the cell shows much the same shades as its neighbour.
bool IsCompatible(const CStripCell& cell, const CStripCell& neighbour)
{
    // Peaks differ when one is at least three times the other, as 300 against 100. A missing
    // counterpart does not count as a difference here. The loop below rejects it when the cluster
    // has a sixteenth of this cell's area or more, but an unmatched cluster of the neighbour is
    // let pass.
    const auto peaksDiffer = [](const CLevelCluster& a, const CLevelCluster* b) {
        return b && 3 * std::min(a.peakCount, b->peakCount) <= std::max(a.peakCount, b->peakCount);
    };
    int allArea = 0;
    for (const CLevelCluster& cluster : cell.clusters)
        allArea += cluster.area;
    for (const CLevelCluster& cluster : cell.clusters) {
        const CLevelCluster* const counterpart = FindCounterpart(cluster, neighbour.clusters);
        if (peaksDiffer(cluster, counterpart) || (!counterpart && 16 * cluster.area >= allArea))
            return false;
    }
    return std::ranges::none_of(neighbour.clusters, [&](const CLevelCluster& cluster) {
        return peaksDiffer(cluster, FindCounterpart(cluster, cell.clusters));
    });
}

// Of the levels up to `limit`: the peak of the darkest pixels, but no more than two levels short of the very darkest.
int FindDarkestPeak(const CHistogram& pixels, int limit)
{
    // Goes down while the next lower level has at least as many pixels, which also carries it over
    // empty levels. Counts of 1, 3, 7 and 5 at levels 40, 39, 38 and 37 stop it at 38. A peak at
    // 30 under the same darkest level 40 would be raised to 38.
    int peak = limit;
    while (peak > 0 && pixels.At(peak) <= pixels.At(peak - 1))
        --peak;
    return std::max(peak, pixels.FindLastAbove(limit, 0, 0) - 2);
}

void ChooseByNeighbours(Cells cells)
{
    constexpr int MaxStep = 8;
    bool previousHadItsOwn = false;
    for (std::size_t i = 0; i < cells.size(); ++i) {
        CStripCell& cell = cells[i];
        // This must run before the `continue`, so that the next cell learns whether this one had
        // its own threshold or borrowed it.
        const bool followsOwn = std::exchange(previousHadItsOwn, cell.HasThreshold());
        if (cell.HasThreshold())
            continue;
        const CStripCell* const previous = i > 0 && cells[i - 1].HasThreshold() ? &cells[i - 1] : nullptr;
        const CStripCell* const next = i + 1 < cells.size() && cells[i + 1].HasThreshold() ? &cells[i + 1] : nullptr;
        const bool fitsPrevious = previous && IsCompatible(cell, *previous);
        // Thresholds borrowed earlier in this sweep count for `previous` too. Fitting neighbours
        // at 30 and 36 give 33. Failing that, the next cell wins unless the previous one fits and
        // had its own threshold.
        if (fitsPrevious && next && IsCompatible(cell, *next) && std::abs(previous->normal - next->normal) < MaxStep)
            cell.normal = (previous->normal + next->normal) / 2;
        else if (next && !(fitsPrevious && followsOwn))
            cell.normal = next->normal;
        else if (previous)
            cell.normal = previous->normal;
    }
}

void GuessThresholds(Cells cells)
{
    for (CStripCell& cell : cells) {
        const int mostContrast = cell.statistics.edgeSums.FindMaxInRange(0, LevelCount);
        // Values of 20 and 38 give 29, while 4 and 10 give 7, which is raised to 12.
        cell.normal =
            std::max((mostContrast + FindDarkestPeak(cell.statistics.pixels, DarkestLevel)) / 2, LightestGuess);
    }
}

void LeaveNoiseButKeepInk(CStripCell& cell)
{
    // LeaveNoise has to come first, as the second condition must see the threshold that it leaves.
    // A threshold of 55 over darkest pixels at 50 returns to 50; if they are at 40, it stops at 46
    // and the cell stays white.
    if (cell.LeaveNoise() && !cell.statistics.HasPixelsFrom(cell.normal))
        while (cell.normal > SureInkLevel && cell.statistics.pixels[cell.normal] == 0)
            --cell.normal;
}

// A strip was found to hold something, so it must not come out all white.
void KeepSomeInk(Cells cells)
{
    if (std::ranges::any_of(cells, [](const CStripCell& cell) { return cell.statistics.HasPixelsFrom(cell.normal); }))
        return;
    for (CStripCell& cell : cells) {
        if (!cell.noisyRanges.empty()) {
            cell.normal = FindDarkestPeak(cell.statistics.pixels, cell.normal);
            cell.dark = std::max(cell.dark, cell.normal);
        }
    }
}

// The margins of a strip, which the statistics leave out, may hold the only ink of an end cell.
void LowerTowardsDarkestPixels(CStripCell& cell)
{
    // With `normal` at 40 and the nearest pixels below it at 33, the result is 35. If no level
    // down to a `dark` of 25 has pixels, it is 27. It never rises above the old value.
    int level = cell.normal;
    while (level > cell.dark && cell.statistics.pixels.At(level) == 0)
        --level;
    cell.normal = std::min(level + 2, cell.normal);
}

void SmoothByMedian(Cells cells)
{
    // The two end cells keep their values, and strips of fewer than three cells are left alone.
    // Thresholds 30, 50 and 34 turn the middle one into 34. The left neighbour has already been
    // smoothed by then, the right one has not.
    for (std::size_t i = 1; i + 1 < cells.size(); ++i)
        for (const auto threshold : { &CCellThresholds::normal, &CCellThresholds::light, &CCellThresholds::dark })
            cells[i].*threshold = Median(cells[i - 1].*threshold, cells[i].*threshold, cells[i + 1].*threshold);
}

void ChooseNormalThresholds(Cells cells)
{
    for (CStripCell& cell : cells) {
        ChooseByContrast(cell);
        cell.LabelByThreshold(&CLevelCluster::byThreshold);
    }
    SpreadLabelsByThreshold(cells);
    for (CStripCell& cell : cells) {
        for (CLevelCluster& cluster : cell.clusters)
            cluster.verdict =
                cluster.byThresholdSpread != Label::None ? cluster.byThresholdSpread : cluster.byLevelSpread;
    }

    // One-sided evidence is weaker, so it is admitted only after the chains have had their say on
    // the verdicts.
    ChooseByVerdicts(cells, Evidence::BothSides);
    ClassifyChains(cells);
    TakeVerdictsFromChains(cells);
    ChooseByVerdicts(cells, Evidence::OneSide);

    ChooseByNeighbours(cells);
    // Testing the first cell is enough: once it has a threshold, the sweep hands one on to all
    // later cells. It is still without one when the second cell had none either, and then the
    // whole strip is guessed, including cells that had a threshold.
    if (!cells.front().HasThreshold())
        GuessThresholds(cells);
    for (CStripCell& cell : cells) {
        cell.LabelByThreshold(&CLevelCluster::verdict);
        LeaveNoiseButKeepInk(cell);
    }
}

} // namespace

// There must be at least one cell, as the first and the last are accessed unchecked. Labels by
// level have to be spread before the normal thresholds are chosen, because the search by contrast
// reads them.
void ChooseCellThresholds(Cells cells)
{
    for (CStripCell& cell : cells) {
        cell.FindClustersAndNoise(ClusterSearch::LineCell);
        cell.LabelByLevel();
    }
    BuildSegmentChains(cells);
    SpreadLabelsByLevel(cells);

    ChooseNormalThresholds(cells);
    SetLightAndDarkThresholds(cells);

    AlignWithStripConsensus(cells);
    KeepSomeInk(cells);
    LowerTowardsDarkestPixels(cells.front());
    LowerTowardsDarkestPixels(cells.back());
    SmoothByMedian(cells);
}

} // namespace Kestrel
