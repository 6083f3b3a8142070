// A run-length image in the form in which a host hands a page over.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <Kestrel/PageImage.h>

namespace Kestrel {

CPageImage ToPageImage(const CRLEImage& image, int resolution = 300);

} // namespace Kestrel
