// Decode the pages of image files.
#pragma once

#include "Layout/Pix.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace Kestrel {

struct CDecodedImage {
    // Null when nothing could be decoded.
    CPix pix;
    // Some of the picture is lost.
    bool isIncomplete = false;
};

// The page at this place of a TIFF file.
CDecodedImage DecodeTiff(std::string_view bytes, uint64_t place);

// As cameras and scanners keep them. Turned upright if the camera noted how it was held.
CDecodedImage DecodeJpeg(std::string_view bytes);

// The usual kinds of PNG, gray or in colour with eight bits each, turned gray as they are decoded. A page in colour
// takes four times the memory of a gray one, and clearing that costs more than reading the text; and the white of a
// page unpacks ten times as fast all at once as row by row. Null for any other kind of PNG, and for a damaged one.
CPix DecodePlainPngAsGray(std::string_view bytes);

// Makes a gray PNG opaque in which one shade, that of the paper, is transparent. Leptonica would find it blank.
void DropTransparentShade(std::string& png);

} // namespace Kestrel
