// A cut through a line together with its place among the line's white gaps. It only ever moves to the right.
#pragma once

#include "Lines/Line.h"

namespace Kestrel {

class CLineBoundsIterator {
public:
    // Stands at the left edge of a piece.
    CLineBoundsIterator(const CLine& line, const CLinePiece& piece)
        : bound_(piece.startBound), line_(&line), gapIndex_(piece.firstGap)
    {
    }

    const CRLEBound& Bound() const { return bound_; }
    const CLine& Line() const { return *line_; }
    // The gap at or before the cut.
    int GapIndex() const { return gapIndex_; }

    // Where the ink left of the cut ends and where it resumes; Right() < Left() where letters overhang.
    int Left() const { return bound_.Left(); }
    int Right() const { return bound_.Right(); }
    int Width() const { return Right() - Left(); }
    bool CrossesInk() const { return bound_.TouchesBlack(); }
    BoundOrder Compare(const CLineBoundsIterator& other) const { return bound_.Compare(other.bound_); }

    void MoveTo(int gapIndex);
    // Becomes the straight cut at a column that is not left of Right().
    void SeekNext(int column);
    void SeekTo(const CRLEBound& target);

private:
    void CatchUpWithGaps();

    CRLEBound bound_;
    const CLine* line_;
    int gapIndex_ = 0;
};

} // namespace Kestrel
