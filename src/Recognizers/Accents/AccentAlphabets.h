// The marks above and below letters that the languages of a text use, and the letters that carry them.
#pragma once

#include "Graphemes/Containers/GridSet.h"

namespace Kestrel {

struct CAccentAlphabets {
    CGridSet marksAbove;
    CGridSet marksBelow;
    // The letters that may carry such marks.
    CGridSet lettersForAbove;
    CGridSet lettersForBelow;
    // A very confident reading of a whole cell as one of these ends the search for a mark: its accented relatives all
    // carry theirs on one side.
    CGridSet noSearchLetters;
};

} // namespace Kestrel
