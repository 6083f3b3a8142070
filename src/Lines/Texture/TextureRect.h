// Fits a region that was found on the coarse grid to where its texture really lies.
#pragma once

#include "Images/LineImageInfo.h"
#include "Lines/Texture/IndexedImage.h"

namespace Kestrel {

// Sparse outliers are trimmed up to `margin` from each side. The result lies inside the region and may be empty.
CRect FitTextureRect(const CIndexedImage& image, const CLineObject& region, int margin);

} // namespace Kestrel
