// The faces that no font package has: a few glyphs drawn from their public geometry in a text file of data/faces.
//
//     x-height N, advance N    in the units of the drawing
//     pictures A B ...         the rows that follow hold one word for each character; # is a black square
//     bars WIDTH SHORT LONG    the columns of pictures are bars instead, a short or a long interval apart
//     intervals 0110 ...       for each character of the pictures, which intervals are long
//     pen WIDTH                of the strokes
//     stroke A x,y x,y ...     a character drawn as one line
//
// A semicolon starts a comment.
#pragma once

#include "Rendering/Outline.h"

#include <map>
#include <string>

namespace Kestrel {

// In x-heights, with a blank glyph for the space.
std::map<char32_t, COutline> ReadDrawnGlyphs(const std::string& path);

} // namespace Kestrel
