// What a decoder makes of a page.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

struct CDecodedImage {
    // Null when nothing could be decoded.
    CPix pix;
    // Some of the picture is lost.
    bool isIncomplete = false;
};

} // namespace Kestrel
