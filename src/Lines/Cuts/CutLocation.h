// Where a cut goes through the ink of a cell.
#pragma once

#include "Images/Rle/RLEBound.h"

namespace Kestrel {

enum class CutLocation : std::int8_t {
    // Short crossings.
    Low,
    Middle,
    High,
    // From the top of the cell to its bottom, without and with long white stretches.
    Full,
    FullBroken,
    // Neither short nor full.
    LongBroken,
    Long,
    // The two sides meet only at a corner.
    Diagonal,
    // In a rule: any of the above.
    AnyInk,
    Clean = 10,
    Sure, // through ink, but on the grid of fixed-pitch text
};

constexpr bool CrossesInk(CutLocation location)
{
    return location <= CutLocation::AnyInk;
}

struct CCrossedRows {
    int count = 0;
    // Around the crossed rows and the diagonal contacts.
    int first = 0;
    int end = 0;
};

CCrossedRows CountCrossedRows(const CRLEBound& cut);

// The three rows are those of the cell, in the line's image.
CutLocation ClassifyCutLocation(const CRLEBound& cut, int top, int bottom, int baseLine);

} // namespace Kestrel
