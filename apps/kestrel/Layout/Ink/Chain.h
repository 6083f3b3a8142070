// Letters that follow one another at one height: words and runs of words, or whole rows of a column.
#pragma once

#include "Layout/Ink/Blob.h"

namespace Kestrel {

struct CChain {
    CBlobList letters;
    CRect box;
    // The rows that most of the letters fill: without ascenders and descenders, unless the chain is very short.
    int bodyTop = 0;
    int bodyBottom = 0;

    int BodyHeight() const { return bodyBottom - bodyTop; }
    int Count() const { return int(letters.size()); }
    // The share of the letters that stand on one row with a near neighbour: high in text, low in noise.
    double Alignment() const;
    // The holes of a weave or a grating line up better than letters do.
    bool IsRowOfLumps() const;
};

// In body heights. No word space is as wide, so it parts the cells of a row.
constexpr double CellGap = 3;

// With its box reflected in the left edge of the page, so that what holds for left sides serves for right ones.
CChain Mirrored(CChain chain);

// Links letters that are at most `maxGap` body heights apart. A chain follows its line when that bends.
std::vector<CChain> LinkLetters(CBlobList letters, double maxGap);

} // namespace Kestrel
