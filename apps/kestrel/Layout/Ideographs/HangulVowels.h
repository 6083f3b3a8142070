// 을, 올 and 울 differ by a short stem above or below a long bar. The recognizer compares coarse features, which hardly
// show it, so the ink itself has the last word.
#pragma once

#include "Layout/StraightBlock.h"

namespace Kestrel {

// The block holds what was read from the ink.
void CheckHangulVowels(CPageBlock& block, const CStraightBlock& ink);

} // namespace Kestrel
