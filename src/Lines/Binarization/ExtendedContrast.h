// A second try for print that hardly stands out from its paper: sharpened, stretched and cleared of specks.
#pragma once

#include "Lines/Binarization/DynamicRange.h"

namespace Kestrel {

// The paper is not white, and the ink makes no peak of its own, or only a weak one.
bool NeedsExtendedContrast(const CGrayImage& image);

struct CEnhancedImage {
    CGrayImage image;
    // On the scale of the image that was enhanced.
    CDarknessRange range;
};

CEnhancedImage ExtendContrast(const CGrayImage& image);

} // namespace Kestrel
