// Finds the lines of Arabic print. Its blobs are parts of words that rise and hang as they please, so their boxes do
// not line up; but most of their ink lies in the stroke that joins the letters, just above the base line.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// The blobs of a levelled page, with boxes that fill the rows of a small letter on their line: those of Arabic words
// have no common height by which to link them. Marks are left one row high.
std::vector<CBlob> CutToBodies(std::span<const CBlob> blobs, int letterSize);

// The lines of one column, still without their ink. Each of its parts reads from top to bottom. Their x-height is two
// thirds of an alef; but where there may be letters of one height, as in Hebrew, they have it whole.
std::vector<CScanLine> FindJoinedLines(std::span<const CBlobList> parts, double pageSlope, int letterSize,
                                       bool hasEvenLetters);

} // namespace Kestrel
