// The normalized image of one character, from which the omnifont features are taken: brought to a standard scale by
// powers of two, with thin strokes thickened and whiskers at its edges removed.
#pragma once

#include "Images/Cell/MetricImage.h"

namespace Kestrel {

enum class GraphemeImageMode { Letter, DropCapital, Ideograph };

struct CGraphemeImage {
    CGraphemeImage() = default;
    // The cell must not be empty.
    explicit CGraphemeImage(const CMetricImage& cell, GraphemeImageMode imageMode = GraphemeImageMode::Letter);

    // From the coordinates of `image` to those of the cell's own image.
    [[nodiscard]] CRect MapRect(CRect rect) const;

    CRLEImage image;
    CRLEImage transposedImage;
    // Both at the scale of `image`.
    int baseLineOffset = 0;
    int xHeight = 0;
    // The image's size, but no side less than a third of the other.
    int frameWidth = 0;
    int frameHeight = 0;
    // What was cut away at each side.
    int trimLeft = 0;
    int trimTop = 0;
    int trimRight = 0;
    int trimBottom = 0;
    // How far the strokes were thickened to the right and down.
    int dilationX = 0;
    int dilationY = 0;
    // The number of halvings; -1 for a doubled image.
    int scaleExponent = 0;
    bool isVerticalLine = false;
    // The size of one page pixel at the scale of `image`; 0 when it is less than a pixel.
    int sizeValue = 0;
    GraphemeImageMode mode = GraphemeImageMode::Letter;
};

} // namespace Kestrel
