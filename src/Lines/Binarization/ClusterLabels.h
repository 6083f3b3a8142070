// A cluster that is paper, or ink, in one cell is usually the same in the next.
#pragma once

#include "Lines/Binarization/StripCell.h"

namespace Kestrel {

// Fills `byLevelSpread` from `byLevel`, and `byThresholdSpread` from `byThreshold`, of a cell and its neighbours.
void SpreadLabelsByLevel(std::span<CStripCell> cells);
void SpreadLabelsByThreshold(std::span<CStripCell> cells);

} // namespace Kestrel
