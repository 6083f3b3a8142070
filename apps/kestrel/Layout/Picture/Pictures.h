// What is too large for print, as pictures, frames and black borders are.
#pragma once

#include "Layout/Ink/Blob.h"

namespace Kestrel {

bool IsPictureSized(const CBlob& blob, int letterSize);

// The boxes of the pictures on the page, each with the loose parts between its pieces.
std::vector<CRect> FindPictures(std::span<const CBlob> blobs, const CRect& page, int letterSize);

// Makes blobs of their own of the letters of a heading that touches a picture.
void FreeTextFromPictures(std::vector<CBlob>& blobs, double slope, int letterSize);

// For ideographs: drops the pictures with all that lies on them. Their crumbs would join the lines of the columns
// beside them. Elsewhere, the text chains tell what is none.
void RemovePictures(std::vector<CBlob>& blobs, const CRect& page, int letterSize);

} // namespace Kestrel
