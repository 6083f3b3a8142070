// Halftones, tints and noise: thousands of blobs that are no text, though some of them always line up.
#pragma once

#include "Layout/Ink/Blob.h"

namespace Kestrel {

// The image without its single pixels.
CPix RemoveLonePixels(const CPix& bilevel);

// Drops the dots of tints.
void RemoveScreens(std::vector<CBlob>& blobs, const CRect& page);
// Drops the blobs of the areas that are packed with them. Text always leaves white between its lines.
void RemoveTextures(std::vector<CBlob>& blobs, const CRect& page);
// Whether the ink lies about by chance, and not in lines. It may take minutes to read, and gives no word.
bool IsNoise(std::span<const CBlob> blobs, const CRect& page, int letterSize);

} // namespace Kestrel
