// One piece of a line (the stretch between two word spaces) as it waits to be read.
#pragma once

#include "Lines/Line.h"

namespace Kestrel {

// How a line, or a piece at one of its ends, may be read together with its neighbours.
struct CLineJoins {
    bool isEndOfBlock = false;
    bool joinsPrevious = false;
    bool joinsNext = false;
};

struct CFragmentImageInfo {
    CFragmentImageInfo() = default;
    // The joins of the line go to its first and its last piece.
    CFragmentImageInfo(Vsk::CPtr<CLine> pieceLine, int pieceIndex, CLineJoins lineJoins = {});

    Vsk::CPtr<CLine> line;
    int index = -1;
    CLineJoins joins;
    // The line was found to have two possible base lines, and this reading tries the second.
    bool isOnSecondBaseLine = false;
    // The base line measured on the whole line is a better guess here than the one carried from earlier pieces.
    bool isFirstPiece = false;

    CRLEImage image;
    // Of the image within the line's.
    CPoint offset;
    CRLEBound endBound;

    const CLinePiece& Piece() const { return line->Pieces()[index]; }
};

} // namespace Kestrel
