// Chooses the three thresholds of the cells of a strip.
#pragma once

#include "Lines/Binarization/StripCell.h"

namespace Kestrel {

// By contrast where that is clear, else by what the clusters are taken for, else as the neighbours have them.
void ChooseCellThresholds(std::span<CStripCell> cells);

// From the statistics of one cell alone; none for a cell without pixels.
CCellThresholds ChooseSimpleThresholds(const CLevelStatistics& statistics);

} // namespace Kestrel
