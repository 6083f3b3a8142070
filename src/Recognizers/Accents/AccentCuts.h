// The rows at which a cell may fall into a letter's body and the marks above and below it.
#pragma once

#include "Images/Cell/MetricImage.h"

#include <span>
#include <vector>

namespace Kestrel {

struct CRowBand {
    int top = 0;
    int bottom = 0;

    bool IsEmpty() const { return top >= bottom; }
    bool operator==(const CRowBand&) const = default;
};

// The cuts on one side of the body, from the cell's edge inward. The first is that edge: no cut at all.
struct CCutList {
    std::vector<int> rows;
    // The cut at the widest gap.
    int best = 0;
    // There is no gap, so the cuts go through ink, where a neighbouring line seems to touch the letter.
    bool isThroughInk = false;

    int GetCount() const { return static_cast<int>(rows.size()); }
    // Leaves at most four, among them the edge and the best.
    void Thin();
};

struct CAccentCuts {
    CCutList top;
    CCutList bottom;
};

struct CAccentCutOptions {
    int lineBottom = 0;
    // The whole cell reads badly, so even a doubtful cut is worth a try.
    bool isWeakCell = false;
    // All marks above the letter go together.
    bool hasStackedMarks = false;
};

// `rowPixels` holds the black pixels of each row of the cell.
CAccentCuts FindAccentCuts(const CMetricImage& cell, std::span<const int> rowPixels, const CAccentCutOptions& options);

} // namespace Kestrel
