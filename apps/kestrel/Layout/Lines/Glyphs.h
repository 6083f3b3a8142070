// The ink of a line as it stands side by side: a letter with its accent, the two dots of a colon, letters that touch.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

struct CInkGlyph {
    CRect box; // on the scan
    // Indexes into the line's ink.
    std::vector<size_t> blobs;
};

// From left to right. The ink of a glyph overlaps that of no other by more than kerning does.
std::vector<CInkGlyph> FindGlyphs(const CScanLine& line);

} // namespace Kestrel
