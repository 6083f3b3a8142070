// Among the cuts that may be spaces, finds the width above which they are likelier to be, so that the words between
// such cuts can be tried first.
#pragma once

#include <span>

namespace Kestrel {

// Splits the widths where the two groups vary least. 0 when they are better taken as one group, far above the widest
// gap between letters.
int FindSpaceThreshold(std::span<const int> candidateWidths, int widestLetterGap);

} // namespace Kestrel
