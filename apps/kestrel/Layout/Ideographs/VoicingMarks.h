// パ and バ differ by a ring against two ticks. The recognizer thickens the strokes of a character, which fills a small
// ring, so the ink itself has the last word.
#pragma once

#include "Layout/StraightBlock.h"

namespace Kestrel {

// The block holds what was read from the ink.
void CheckVoicingMarks(CPageBlock& block, const CStraightBlock& ink);

} // namespace Kestrel
