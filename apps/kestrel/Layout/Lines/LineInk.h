// What belongs to the ink of a line, and what mends it before the line is set anew. Each is in the file of its subject.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// InkSharing: gives every line the ink that is its own: letters, dots, accents, punctuation and its drop capital.
// Letters that touch a neighbouring line are cut apart. What lies in no line is left out.
void ShareInk(std::span<const CBlob> blobs, std::span<CScanLine* const> lines);

// Despeckle: takes out the dirt, so that it is not read as punctuation. That is what is clearly smaller than the dots
// of these lines, unless it lies where a part of a letter would, and on grainy paper also what stands alone. Where the
// small pieces are not dirt but the crumbs of faint print, thickens all ink to close the cracks.
void Despeckle(std::span<CScanLine> lines);

// Hairlines: joins the serifs and terminals whose hairlines the print or the scanner has lost to their letters again.
// Only those along the top of the small letters, where no mark has its place: loose, they read as a hyphen or an r.
void MendHairlines(CScanLine& line);

// FaintDots: a dot has so little ink that blur and faded print leave it lighter than any threshold that suits the
// letters. Without it, 7.42 would be 7 42. Looks on the gray scan between the letters of a line, and sets the full
// stops and colons that it finds there anew.
void RestoreFaintDots(CScanLine& line, const CPix& gray);

// TouchingLetters: the shade at which a page is binarized favours its faint strokes. Heavy print spreads at it until
// letters touch. Takes the letters of a line at a darker shade of the gray scan if that parts many and breaks few. The
// threshold is the one by which its ink was found.
void PartTouchingLetters(CScanLine& line, const CPix& gray, int threshold);

} // namespace Kestrel
