// A page in colour takes four times the memory of a gray one, and clearing that costs more than reading the text. So
// the usual kind of colour PNG is turned gray row by row, as it is decoded.
#pragma once

#include "Layout/Pix.h"

#include <string_view>

namespace Kestrel {

// Null for any other kind of PNG, and for a damaged one.
CPix DecodeColorPngAsGray(std::string_view bytes);

} // namespace Kestrel
