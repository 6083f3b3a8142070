// Decodes the pages that cameras and scanners keep as JPEG.
#pragma once

#include "Layout/Pix.h"

#include <string_view>

namespace Kestrel {

// Turned upright if the camera noted how it was held. Null for a damaged file.
CPix DecodeJpeg(std::string_view bytes);

} // namespace Kestrel
