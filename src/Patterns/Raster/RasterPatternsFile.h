// The file of the raster patterns, as far as older files of other stores have it inside them.
#pragma once

#include "Patterns/Raster/RasterPatternTable.h"

namespace Kestrel {

// The header, the shape, as many further words as there is room for, and the templates.
CRasterPatternTable ReadEmbeddedRasterTable(Vsk::CArchive& archive, std::span<int32_t> furtherWords);

} // namespace Kestrel
