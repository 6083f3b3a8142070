// Which glyphs of a font show a text and where they stand, for the scripts in which that is more than one glyph after
// another: letters that join, marks that stack, lines that run from right to left.
#pragma once

#include <string_view>
#include <vector>

struct FT_FaceRec_;

namespace Kestrel {

// Lengths are in font units, from the left end of the base line.
struct CGlyphPlace {
    unsigned index = 0; // 0 for a character that the font lacks
    size_t cluster = 0; // the first of the characters that it shows
    int x = 0;
    int y = 0;
    int advance = 0;
};

// From left to right. The line takes its direction from its first letter.
std::vector<CGlyphPlace> ShapeLine(FT_FaceRec_& face, std::u16string_view text);

} // namespace Kestrel
