// Erosion, dilation, opening and closing, for print whose strokes are broken, blotted or speckled.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// The left context counts wins and losses by these values.
enum class FilterOperation { Opening, Erosion, Closing, Dilation };
enum class FilterElement { Horizontal, Vertical, Square, Cross };

struct CMorphologicalFilter {
    FilterOperation operation = FilterOperation::Opening;
    FilterElement element = FilterElement::Square;
    // How far the element reaches beyond its first pixel. Erosion shrinks the image by this, and dilation enlarges it.
    int size = 1;

    // Null when the image is too small to be eroded.
    CRLEImage Apply(const CRLEImage& image) const;

    bool operator==(const CMorphologicalFilter&) const = default;
};

} // namespace Kestrel
