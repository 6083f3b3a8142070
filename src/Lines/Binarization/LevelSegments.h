// A threshold that cuts through the paper of one cell is no good for the next cell either. Segments of such thresholds
// are spread along a strip and linked into chains, which are then judged as a whole.
#pragma once

#include "Lines/Binarization/StripCell.h"

namespace Kestrel {

// From the clusters and the noisy ranges. The segments point into the cells, which must stay in place from now on.
void BuildSegmentChains(std::span<CStripCell> cells);
// Labels each chain by a clear majority of the verdicts on its clusters.
void ClassifyChains(std::span<CStripCell> cells);
// Gives every cluster the label of a chain that runs through it as its verdict.
void TakeVerdictsFromChains(std::span<CStripCell> cells);
// Sets the light and the dark threshold of every cell to the ends of the room between its background and ink chains.
void SetLightAndDarkThresholds(std::span<CStripCell> cells);

} // namespace Kestrel
