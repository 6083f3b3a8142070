// A cell prepared once for comparison with many patterns of the user-pattern cache.
#pragma once

#include "Patterns/Cache/CacheMatch.h"

#include <array>
#include <optional>

namespace Kestrel {

class CCacheCompareCode {
public:
    explicit CCacheCompareCode(const CMetricImage& cell);

    // What the difference in size adds to the distance; nothing when the two are too unlike to be compared at all.
    std::optional<int> GetSizePenalty(const CCachePattern& pattern) const;
    // Only for a pattern that has a size penalty.
    CCacheMatch Match(const CCachePattern& pattern) const;
    // The sum of the pattern's weights under the black pixels of the cell at this place in the bordered raster.
    int Evaluate(const CCachePattern& pattern, CPoint place) const;

private:
    // A row of a strip of the raster, with all bits set where the cell is black.
    using CMaskRow = std::array<std::uint8_t, CCachePattern::ReadAhead>;

    CCellMeasures cell_;
    CCellMeasures raster_;
    // Strip by strip, from left to right.
    std::vector<CMaskRow> mask_;

    static int SumStrip(const std::int8_t* weights, int stride, std::span<const CMaskRow> mask);

    struct CPlacement {
        CPoint place;
        int score;
    };
    CPlacement FindPlacement(const CCachePattern& pattern) const;
};

} // namespace Kestrel
