// The pieces of a cut Hangul syllable are often read as European shapes; this maps them back and glues them together.
#pragma once

#include "Graphemes/Graphemes.h"

namespace Kestrel {

// A grapheme, and what merging adds to its quality across a white gap and across a cut through ink.
struct CKoreanPiece {
    GridId grid;
    int cleanJunctionBonus;
    int inkJunctionBonus;
};

struct CKoreanMerge {
    GridId first;
    GridId second;
    CKoreanPiece merged;
};

namespace KoreanMergeTable {

// The jamo that the grapheme may stand for, or else the grapheme itself.
CKoreanPiece Lookup(GridId grid);
std::optional<CKoreanMerge> MergePieces(GridId first, GridId second, bool vertical);

} // namespace KoreanMergeTable

} // namespace Kestrel
