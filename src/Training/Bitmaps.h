// The pictures that the host shows while letters are taught.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLEImage.h"

#include <Kestrel/Training.h>

namespace Kestrel {

inline constexpr uint32_t BlackColor = 0;

CBitmap CreateWhiteBitmap(int width, int height);
// Paints the black of the image, whose corner is put at the given place, as far as it lies on the bitmap.
void PaintInk(CBitmap& bitmap, const CRLEImage& image, CPoint corner, uint32_t color);
CBitmap ToBitmap(const CGrayImage& image);

} // namespace Kestrel
