/*
 * Fills the record of one piece from its line: which joins it keeps, its image, the offset and the
 * end bound.
 */
#include "Lines/Graph/FragmentImageInfo.h"

namespace Kestrel {

CFragmentImageInfo::CFragmentImageInfo(Vsk::CPtr<CLine> pieceLine, int pieceIndex, CLineJoins lineJoins)
    : line(std::move(pieceLine)), index(pieceIndex), isFirstPiece(pieceIndex == 0)
{
    // The parameter has been moved from, so the member is read. A single piece is both first and
    // last.
    const bool isLast = index + 1 == std::ssize(line->Pieces());
    joins.isEndOfBlock = lineJoins.isEndOfBlock && isLast;
    joins.joinsPrevious = lineJoins.joinsPrevious && isFirstPiece;
    joins.joinsNext = lineJoins.joinsNext && isLast;

    CPieceImage piece = line->GetPieceImage(index);
    image = std::move(piece.image);
    offset = piece.offset;
    endBound = std::move(piece.endBound);
}

} // namespace Kestrel
