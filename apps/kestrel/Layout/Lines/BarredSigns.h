// ± ≤ and ≥ are + < and > with a bar below, which the recognizer leaves out as no part of any letter.
#pragma once

#include "Layout/StraightBlock.h"

namespace Kestrel {

// Looks for the bars in the ink. The block holds what was read from it.
void CheckBarredSigns(CPageBlock& block, const CStraightBlock& ink);

} // namespace Kestrel
