// Whitens a dotted background in the gray image of a line, where a dot can still be told from a stroke by its darkness.
#pragma once

#include "Images/Gray/GrayImage.h"
#include "Images/LineImageInfo.h"
#include "Images/Rle/RLEImage.h"

#include <optional>

namespace Kestrel {

// The size of the dots that cover a first binarization of the line, above and below its letters; nothing without them.
std::optional<int> FindGrayTextureDotSize(const CRLEImage& image, const CLineImageInfo& line, int resolution);

// `thresholds` has the darkness per column from which on a pixel is black.
CGrayImage RemoveGrayTexture(const CGrayImage& image, const CLineImageInfo& line,
                             std::span<const std::uint8_t> thresholds, int dotSize);

} // namespace Kestrel
