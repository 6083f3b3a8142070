// A sample cell as the three classifiers see it, measured by the library's own code.
#pragma once

#include "Patterns/Raster/RasterPattern.h"
#include "Patterns/Stores/CellGeometry.h"
#include "Samples/SampleSource.h"

namespace Kestrel {

inline constexpr int RasterSide = 16;
inline constexpr CRasterShape TrainedRasterShape{ .rows = RasterSide, .columns = RasterSide };

// The features of either kind, and zeros up to a length that vector instructions like.
using CPaddedFeatures = std::array<uint8_t, 80>;

struct CSample {
    GridId grid = NoGrid; // none for a non-character
    Scripts scripts;
    int face = 0;
    CPaddedFeatures omnifont{};
    CPaddedFeatures contour{};
    std::array<uint8_t, RasterSide * RasterSide> pixels{}; // 1 is black
    CCellGeometry cellGeometry;
    CCellGeometry normalizedGeometry;
};

// In the order of the source.
std::vector<CSample> MeasureSamples(const CSampleSource& source);
// The samples of each grapheme.
std::map<GridId, std::span<const CSample>> GroupLetters(std::span<const CSample> samples);

// The value that a share of the values does not exceed.
int GetQuantile(std::vector<int> values, float share);

} // namespace Kestrel
