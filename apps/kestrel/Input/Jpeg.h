// Decodes the pages that cameras and scanners keep as JPEG.
#pragma once

#include "Input/DecodedImage.h"

#include <string_view>

namespace Kestrel {

// Turned upright if the camera noted how it was held.
CDecodedImage DecodeJpeg(std::string_view bytes);

} // namespace Kestrel
