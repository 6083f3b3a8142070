// Decodes the pages that image archives keep in tiles, which Leptonica does not read.
#pragma once

#include "Layout/Pix.h"

#include <cstdint>
#include <string_view>

namespace Kestrel {

// The page at this place of a TIFF file. Null for a damaged one.
CPix DecodeTiledTiff(std::string_view bytes, uint64_t place);

} // namespace Kestrel
