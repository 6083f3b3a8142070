// An ideograph is thickened like a letter, but less the more strokes it has, and never until they run together.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// The pixels by which the runs of the image should grow. `strokes` are its short runs, of which it must have some.
int FindIdeographThickening(const CRLEImage& image, const CRunCount& strokes, int frameAlong, int frameAcross);

} // namespace Kestrel
