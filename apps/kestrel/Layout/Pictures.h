// What is too large for print, as pictures, frames and black borders are.
#pragma once

#include "Layout/Blob.h"

namespace Kestrel {

bool IsPictureSized(const CBlob& blob, int letterSize);

// The boxes of the pictures on the page, each with the loose parts between its pieces.
std::vector<CRect> FindPictures(std::span<const CBlob> blobs, const CRect& page, int letterSize);

// Makes pieces of their own of the letters that touch the upper or the lower edge of a picture.
void FreeLettersFromPictures(std::vector<CBlob>& blobs, int letterSize);

} // namespace Kestrel
