// What a black pixel weighs in each row of a line when a small object is to be told from a speck: most where full stops
// lie, and least far above and below the letters.
#pragma once

#include "Lines/LineParams.h"

#include <span>
#include <vector>

namespace Kestrel {

class CWeightProfile {
public:
    // An object that weighs no more than this is a speck.
    static constexpr int SpeckWeight = 1000;

    CWeightProfile() = default;
    CWeightProfile(int rowCount, const CLineParams& line, Vsk::rational strokeWidth, bool expectsFullStops);

    int BodyWeightLimit() const { return bodyWeightLimit_; }
    // Rows outside the line weigh as its first or last one.
    int Weigh(int firstRow, std::span<const int> rowPixels) const;

private:
    std::vector<int> weights_;
    int bodyWeightLimit_ = 0;
};

} // namespace Kestrel
