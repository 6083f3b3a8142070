// A shaded background that was scanned as black and white reaches the recognizer as a fine pattern of dots around and
// inside the letters: a false gray.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

enum class FalseGrayExtent {
    // The line must be shaded from end to end.
    WholeLine,
    // Half of it will do, as in a field of a form.
    PartOfLine,
};

// The line with the dots eroded and the strokes kept; null when it is not printed on a false gray.
CRLEImage RemoveFalseGray(const CRLEImage& image, int resolution, int xHeight, FalseGrayExtent extent);

} // namespace Kestrel
