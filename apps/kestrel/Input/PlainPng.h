// The usual kinds of PNG, gray or in colour with eight bits each, turned gray as they are decoded. A page in colour
// takes four times the memory of a gray one, and clearing that costs more than reading the text; and the white of a
// page unpacks ten times as fast all at once as row by row.
#pragma once

#include "Layout/Pix.h"

#include <string_view>

namespace Kestrel {

// Null for any other kind of PNG, and for a damaged one.
CPix DecodePlainPngAsGray(std::string_view bytes);

} // namespace Kestrel
