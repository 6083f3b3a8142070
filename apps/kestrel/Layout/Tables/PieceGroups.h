// The pieces of a column that belong together: the rows of a table, or texts that stand side by side.
#pragma once

#include "Layout/Tables/CellText.h"

namespace Kestrel {

// Gives each piece the number of its group. The pieces of a group are near one another; only a group with lines out of
// step has to be parted. They are sorted by their base lines.
class CPieceGroups {
public:
    explicit CPieceGroups(std::vector<CPiece>& pieces);

    bool IsOutOfStep(size_t group) const { return isOutOfStep_[group]; }

private:
    size_t Find(size_t index) const;
    void Join(size_t first, size_t second, bool isOutOfStep);
    // To the nearest piece to the right on the same row, and to those above and below that row.
    void LinkNeighbours(size_t index);

    std::vector<CPiece>& pieces_;
    double bend_;
    double closestLines_;
    std::vector<bool> isOutOfStep_;
};

} // namespace Kestrel
