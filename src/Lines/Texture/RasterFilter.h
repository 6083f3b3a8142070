// Strips whiskers, bridges and dither from solid strokes.
#pragma once

#include "Images/Raster/RasterImage.h"

namespace Kestrel {

// A black pixel stays when `arcLength` of its eight neighbours, one after another around it, are black. The outermost
// rows and columns stay as they are.
CRasterImage FilterRaster(const CRasterImage& raster, int arcLength);

} // namespace Kestrel
