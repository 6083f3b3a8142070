// A CJK character is often several pieces of ink, side by side and above each other. What holds a row of them together
// is the band that they share, not a base line.
#pragma once

#include "Layout/Ink/Chain.h"

namespace Kestrel {

// Links the pieces that share rows and are closer than two columns. Specks, rules and pictures stay out.
std::vector<CChain> LinkPieces(const CBlobList& pieces, int size);

struct CIdeographRow {
    CBlobList pieces;
    CRect box;
    // The small kana above it.
    CBlobList furigana{};
};

// The rows of one column of text, from top to bottom.
std::vector<CIdeographRow> FindIdeographRows(const CBlobList& pieces, int size, bool hasFurigana);

} // namespace Kestrel
