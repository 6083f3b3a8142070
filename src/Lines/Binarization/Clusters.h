// The levels at which an image has large flat areas, such as paper, solid ink or a tint: the humps of its flat pairs.
#pragma once

#include "Images/Statistics/Histogram.h"

#include <cstdint>

namespace Kestrel {

enum class Label { None, Background, Ink };

struct CLevelCluster {
    // The core, both ends included.
    int low = 0;
    int high = 0;
    // The minima around the hump.
    int outerLow = 0;
    int outerHigh = 0;
    // Of the core.
    int area = 0;
    int mean = 0;
    int peakCount = 0;

    // What the cluster is taken for, in the order in which the evidence comes. A spread label has heard the neighbours.
    Label byLevel = Label::None;
    Label byLevelSpread = Label::None;
    Label byThreshold = Label::None;
    Label byThresholdSpread = Label::None;
    Label verdict = Label::None;

    int Width() const { return high - low; }
};

using LabelField = Label CLevelCluster::*;

enum class ClusterSearch {
    // Every local minimum parts two humps, and a core leaves out a peak that lies on one.
    LineCell,
    // A flat valley parts them once, at its far end.
    WholeImage,
};

// At most four, from light to dark. None when less than about a tenth of the `area` pixels are flat.
std::vector<CLevelCluster> FindClusters(const CHistogram& flatPairs, std::int64_t area, ClusterSearch search);

// The cluster of the nearest mean, if that lies within half the width of the one that is asked for.
const CLevelCluster* FindCounterpart(const CLevelCluster& cluster, const std::vector<CLevelCluster>& others);

} // namespace Kestrel
