// Some letters reach into the space beside them (f, j, V), so the white between two boxes understates the gap.
#pragma once

#include "Graphemes/Graphemes.h"

namespace Kestrel {

struct CLetterBesideGap {
    GridId grapheme = 0;
    int width = 0;
    bool isItalic = false;
};

// The columns to add to the gap between the boxes of two neighbouring letters; never negative.
int GetOverhangAllowance(const CLetterBesideGap& left, const CLetterBesideGap& right);

} // namespace Kestrel
