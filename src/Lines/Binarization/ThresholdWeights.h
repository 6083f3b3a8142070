// How good each threshold is: it should separate neighbours that differ much, and few of them.
#pragma once

#include "Lines/Binarization/LevelStatistics.h"

namespace Kestrel {

inline constexpr int FullThresholdWeight = 1024;

// Per level, up to FullThresholdWeight. `area` is that of the pixels which the statistics stand for.
CHistogram CalculateThresholdWeights(const CLevelStatistics& statistics, std::int64_t area, int resolution);

} // namespace Kestrel
