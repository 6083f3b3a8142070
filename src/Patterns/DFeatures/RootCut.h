// Cuts a root, such as the radical, out of an ideograph. The cut starts from a rectangle and bends to follow the gaps
// between the strokes.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <array>

namespace Kestrel {

// How closely the cut keeps to a side of the rectangle. Pattern files store these values.
enum class RootSide : uint8_t {
    Ordinary,
    Firm,
    Loose,
    // The side first moves to where many strokes end, if that is near.
    AtStrokeEnds,
};
// Left, top, right and bottom.
using CRootSides = std::array<RootSide, 4>;

constexpr CRect Transpose(const CRect& rect)
{
    return { rect.top, rect.left, rect.bottom, rect.right };
}

// The image with only the root's ink left. Null when the rectangle, which must lie inside the image, is too small.
CRLEImage CutRoot(const CRLEImage& image, const CRLEImage& transposed, const CRect& rect, const CRootSides& sides);

} // namespace Kestrel
