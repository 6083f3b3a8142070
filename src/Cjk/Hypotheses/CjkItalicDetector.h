// Finds the lean of slanted CJK print. Upright strokes make tall, narrow peaks in the ink of the columns, so the right
// shear is the one after which that profile varies most.
#pragma once

#include "Images/Rle/RLEImage.h"
#include "Platform/Vsk/Rational.h"

#include <optional>

namespace Kestrel {

// To the right, and less than a half; none for upright print. The step is about the width of a stroke.
std::optional<Vsk::rational> DetectCjkSlant(const CRLEImage& image, int step);

} // namespace Kestrel
