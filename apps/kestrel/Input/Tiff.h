// Decodes the pages of TIFF files.
#pragma once

#include "Input/DecodedImage.h"

#include <cstdint>
#include <string_view>

namespace Kestrel {

// The page at this place of the file.
CDecodedImage DecodeTiff(std::string_view bytes, uint64_t place);

} // namespace Kestrel
