// Planes off the bumps that binarization leaves on the strokes of large print.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// The image itself unless its edges are really jagged; then it loses its tiniest specks too.
CRLEImage SmoothEdges(const CRLEImage& image, int xHeight);

} // namespace Kestrel
