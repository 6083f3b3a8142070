// Cuts the cell between two cuts out of their line.
#pragma once

#include "Images/Cell/MetricImage.h"
#include "Lines/Graph/LineBoundsIterator.h"

namespace Kestrel {

enum class CellCheck {
    // There is always an image: a single pixel where the cuts enclose no ink.
    None,
    // Specks, slivers, rules and bits of the neighbouring lines come back empty, and small pieces are marked.
    DropNoise,
};

// `baseRow` is the row of the line image on which the letters at `start` stand.
CMetricImage ComputeGraphBounds(const CLineBoundsIterator& start, const CLineBoundsIterator& end, int baseRow,
                                CellCheck check);

} // namespace Kestrel
