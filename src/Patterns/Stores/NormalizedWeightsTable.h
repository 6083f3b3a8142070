// How the distances of a grapheme's true samples are spread, so that a distance can be told as a percentile, which
// means the same for every grapheme and every classifier.
#pragma once

#include "Graphemes/Containers/GridMap.h"
#include "Patterns/Stores/PatList.h"

#include <array>

namespace Kestrel {

struct CNormalizedWeightsTable {
    static constexpr int PercentPerStep = 5;

    // Rising: the distances at the percentiles 5, 10, ... 100.
    std::array<int16_t, 100 / PercentPerStep> thresholds{};

    // 0 for the closest match, 100 for the farthest.
    int GetWeight(int distance) const;
    // For a positive multiple of the step.
    int GetDistance(int percentile) const { return thresholds.at(percentile / PercentPerStep - 1); }
};

// The tables of a store. Most graphemes have none.
class CNormalizedWeights {
public:
    std::optional<int> GetWeight(GridId grid, int distance) const;
    const CGridMap<CNormalizedWeightsTable>& Tables() const { return tables_; }
    void Set(GridId grid, const CNormalizedWeightsTable& table) { tables_.GetOrCreate(grid) = table; }
    void Keep(const CPatList* filter);

    static CNormalizedWeights Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

private:
    CGridMap<CNormalizedWeightsTable> tables_;
};

} // namespace Kestrel
