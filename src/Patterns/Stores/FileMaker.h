// The program and the version that the text in a pattern or trigram file names. They are not Kestrel's: they belong to
// the format, so a file that is made again has the same bytes whatever Kestrel's version is. Nothing reads them back.
#pragma once

namespace Kestrel {

inline constexpr struct {
    const char* product = "Corvane Lumora";
    const char* version = "9.0.5.67";
} FileMaker;

} // namespace Kestrel
