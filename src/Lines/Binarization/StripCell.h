// A stretch of a gray line, about a quarter of an inch wide, that gets thresholds of its own; and what can be decided
// about it without its neighbours.
#pragma once

#include "Lines/Binarization/Clusters.h"
#include "Lines/Binarization/LevelStatistics.h"

#include <optional>

namespace Kestrel {

// The thresholds [begin, end).
struct CLevelRange {
    int begin = 0;
    int end = 0;

    int Width() const { return end - begin; }
    bool Contains(int level) const { return begin <= level && level < end; }
    bool Overlaps(const CLevelRange& other) const { return begin < other.end && other.begin < end; }
};

// Thresholds that would cut through a flat or a noisy area of this cell or of one nearby.
struct CLevelSegment : CLevelRange {
    // The cluster that it stems from, which may be another cell's.
    const CLevelCluster* source = nullptr;
    Label label = Label::None;
    // The same segment in the neighbouring cells.
    CLevelSegment* previous = nullptr;
    CLevelSegment* next = nullptr;
};

// The light threshold gives the least black and the dark one the most.
struct CCellThresholds {
    static constexpr int None = -1;

    int normal = None;
    int light = None;
    int dark = None;
};

struct CStripCell : CCellThresholds {
    // The statistics are those of the columns [start, end); they stand for a cell that is `cellWidth` wide.
    CStripCell(const CGrayImage& image, int start, int end, int cellWidth);

    bool HasThreshold() const { return normal != None; }

    void FindClustersAndNoise(ClusterSearch search);
    const CLevelRange* FindNoisyRange(int level) const;
    // Most of its core is noise.
    bool IsNoisy(const CLevelCluster& cluster) const;
    const CLevelCluster* FindDarkestBackground(LabelField label) const;
    const CLevelCluster* FindLightestInk(LabelField label) const;

    void LabelByLevel();
    // The clusters that lie wholly on one side of the normal threshold.
    void LabelByThreshold(LabelField label);

    // The threshold of the best contrast between the background and the ink, if any is good enough.
    std::optional<int> FindContrastThreshold(LabelField label) const;
    // Makes it the normal threshold unless it cuts through a cluster.
    void TryThreshold(int threshold);
    // Moves the normal threshold up out of the noise that it lies in. Returns whether there was any to leave.
    bool LeaveNoise();
    // Between a background cluster and the ink cluster next to it, by the verdicts.
    std::optional<int> FindThresholdBetweenClusters() const;

    CLevelStatistics statistics;
    int width;
    std::int64_t area;
    int resolution;
    // All three from light to dark.
    std::vector<CLevelCluster> clusters;
    // Thresholds that would shatter the image into specks.
    std::vector<CLevelRange> noisyRanges;
    std::vector<CLevelSegment> segments;

private:
    void FindNoisyRanges();
    const CLevelCluster* FindClusterAround(int threshold) const;
    bool LeaveNoise(bool wasNearCluster);
};

} // namespace Kestrel
