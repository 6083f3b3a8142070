// The last touch to the scaled image of a line, for the text types that need one.
#pragma once

#include "Images/Rle/RLEImage.h"
#include "Lines/LineParams.h"

namespace Kestrel {

void PrepareLineImage(CLineParams& params, CRLEImage& image);

} // namespace Kestrel
