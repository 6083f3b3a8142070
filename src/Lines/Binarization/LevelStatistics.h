// What every possible threshold would make of a stretch of a gray image, gathered in one pass over its pixels.
// The binarizer works on 64 levels of darkness: at the threshold t, the levels from t up are black.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/Statistics/Histogram.h"

namespace Kestrel {

inline constexpr int LevelCount = 64;
inline constexpr int DarkestLevel = LevelCount - 1;
inline constexpr int DarknessPerLevel = 4;

struct CLevelStatistics {
    // Of the columns [start, end).
    CLevelStatistics(const CGrayImage& image, int start, int end);

    bool HasPixelsFrom(int level) const { return pixels.SumInRange(level, DarkestLevel) > 0; }

    // Per level: its pixels, and how many of them lie in flat areas. All tables but the first are smoothed.
    CHistogram pixels{ 0, DarkestLevel };
    CHistogram flatPairs{ 0, DarkestLevel };
    // Per threshold: the pairs of neighbours that it separates, and the sum of their differences.
    CHistogram edgeCounts{ 0, LevelCount };
    CHistogram edgeSums{ 0, LevelCount };
    // Per threshold: four times the difference between the numbers of black areas and of holes. High in noise.
    CHistogram fragmentation{ 0, LevelCount };
};

// The flat areas of the columns [start, end) per level, smoothed; pixels without data do not count.
CHistogram CollectSmoothAreaHistogram(const CGrayImage& image, int start, int end);

// Over seven entries; the first and the last entry become 0.
void SmoothLevelTable(CHistogram& table);

} // namespace Kestrel
