// Lists the gaps between the letters of a line and gives each its first verdict.
#pragma once

#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

struct CLineGaps {
    std::vector<CSpaceGap> all;
    // A word that is carried over runs on into the next line. Only in Thai and Korean are its gaps there listed too.
    size_t firstLineCount = 0;

    std::span<CSpaceGap> FirstLine() { return std::span(all).first(firstLineCount); }
};

// The gaps that are clear at first sight are decided on the way.
CLineGaps CollectGaps(std::span<CContextFragment* const> words, int letterHeight);

// The signs that stand between spaces in a formula, and that are not joined to a word for standing near it.
const Vsk::CUnicodeSet& JoinSigns();

} // namespace Kestrel
