// Morphology and masking that keep the size of a run-length image: what grows beyond an edge is lost.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// Moves every run's end by `dx`, which may be negative.
void WidenRuns(CRLEImage& image, int dx);
// Row y becomes the union of the rows y - dy .. y.
CRLEImage DilateDown(const CRLEImage& image, int dy);
// Row y becomes the intersection of the rows y .. y + dy.
CRLEImage ErodeDown(const CRLEImage& image, int dy);
// Every black pixel spreads `distance` pixels to the right and down.
CRLEImage DilateSquare(const CRLEImage& image, int distance);
// Drops the pixels that have no black pixel directly above or below.
CRLEImage KeepVerticallySupported(const CRLEImage& image);
// `inside` within the rectangle and `outside` elsewhere. Both images have the same size.
CRLEImage PasteRect(const CRLEImage& inside, const CRLEImage& outside, const CRect& rect);
CRLEImage ClearOutsideRect(const CRLEImage& image, const CRect& rect);

} // namespace Kestrel
