// What the cells of a table hold, and whether their texts stand side by side on their own.
#pragma once

#include "Layout/Ink/Chain.h"

namespace Kestrel {

// In letter sizes.
constexpr double SameRow = 0.4;
constexpr double LeastCellGap = 1.2;

// The words of one cell that stand on one line.
struct CPiece {
    CChain chain;
    int size = 0;
    bool isText = false;
    size_t group = 0;

    int Base() const { return chain.bodyBottom; }
    const CRect& Box() const { return chain.box; }
};

struct CCell {
    std::vector<const CPiece*> pieces;
    int left = 0;
    int right = 0;

    int Top() const { return pieces.front()->Base(); }
    int Bottom() const { return pieces.back()->Base(); }
    bool IsOneRow(int letterSize) const { return Bottom() - Top() <= SameRow * letterSize; }
};

// The pieces between the white channels that run through them.
std::vector<CCell> FindCells(std::vector<const CPiece*> pieces, int letterSize);

// Whether the rows of the cells tear sentences, or the cells are two blocks at different heights. In a row of a
// ruled table, less evidence will do.
bool AreTextsSideBySide(std::span<const CCell> cells, bool isRowOfGrid, int letterSize, bool isRightToLeft);

} // namespace Kestrel
