// Lists the gaps between the letters of a line and gives each its first verdict.
#pragma once

#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

// What is clear about a gap at first sight.
struct CSettledGap {
    CSpaceGap gap;
    bool isSpace;
};

struct CLineGaps {
    std::vector<CSpaceGap> all;
    // A word that is carried over runs on into the next line. Only in Thai and Korean are its gaps there listed too.
    size_t firstLineCount = 0;
    // Of all the gaps that were met, also of those that a line break then struck off the list.
    std::vector<CSettledGap> settled;
    // Words so close to the next that the two may be one.
    std::vector<CContextFragment*> closeToNext;

    std::span<CSpaceGap> FirstLine() { return std::span(all).first(firstLineCount); }
    // Tells the words what is settled.
    void Settle() const;
};

// Leaves the words as they are.
CLineGaps CollectGaps(std::span<CContextFragment* const> words, int xHeight);

// The signs that stand between spaces in a formula, and that are not joined to a word for standing near it.
const Vsk::CUnicodeSet& JoinSigns();

} // namespace Kestrel
