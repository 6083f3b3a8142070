// The European patterns place a letter by the base line and the height of the small letters, while a CJK line is
// measured by its ideographs. These say how the two relate.
#pragma once

#include "Images/Cell/RecognizerImage.h"

#include <span>

namespace Kestrel {

// Both are rows of the line's image.
struct CEuropeanMetrics {
    int baseLine = 0;
    int xHeight = 0;
};

// As most CJK faces have them, for ideographs of a height that end at a row.
CEuropeanMetrics GuessEuropeanMetrics(int ideographBottom, int ideographHeight);
// From the boxes of the letters themselves, as far as they tell.
CEuropeanMetrics MeasureEuropeanMetrics(std::span<const CRect> boxes, CEuropeanMetrics guess);

// The cell of a CJK line as the European recognizers must see it. It lives as long as the cell.
const CRecognizerImage& GetEuropeanView(const CRecognizerImage& cell);

} // namespace Kestrel
