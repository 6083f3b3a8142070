// The stretch of a line between two spaces, leaders or forced breaks. Each is cut into letters on its own.
#pragma once

#include "Graphemes/Graphemes.h"
#include "Images/Rle/RLEBound.h"

namespace Kestrel {

struct CLinePiece {
    int left = 0;
    int right = 0;
    // The number of dots or dashes of a leader.
    int repeatCount = 1;
    // The widest stretch that has no gaps but narrow ones.
    int widestRun = 1;
    // No word space follows.
    bool joinsNext = false;
    // It ends at a narrow space in a line that has forced breaks.
    bool endsAtNarrowSpace = false;
    // A leader, which is not recognized but written as its grapheme; a rule above the text has none.
    bool isTrivial = false;
    GridId grapheme = NoGrid;
    // The gaps at or before its left edge, and at or after its right edge.
    int firstGap = 0;
    int lastGap = 0;
    // The cuts at its two edges: startBound.Right() is `left`, and endBound.Left() is `right`.
    CRLEBound startBound;
    CRLEBound endBound;

    int Width() const { return right - left; }
};

struct CPieceImage {
    CRLEImage image;
    CPoint offset; // in the line's image
    CRLEBound endBound;
};

} // namespace Kestrel
