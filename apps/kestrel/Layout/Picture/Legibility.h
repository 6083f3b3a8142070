// How well the letters of a page have come out of binarization.
#pragma once

#include "Layout/Ink/Blob.h"

namespace Kestrel {

// 1 if every piece of ink is a whole letter; less for each that is a crumb of one, and for letters that run together.
double RateLetters(std::span<const CBlob> blobs, int letterSize);

} // namespace Kestrel
