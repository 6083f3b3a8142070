// One threshold for a whole small image, such as a drop capital.
#pragma once

#include "Lines/Binarization/StripBinarizer.h"

#include <optional>

namespace Kestrel {

// The darkness, a multiple of 4, from which on a pixel is black. Nothing when the image has no two shades to separate.
std::optional<int> FindGlobalThreshold(const CGrayImage& image, BinarizationMode mode);

} // namespace Kestrel
