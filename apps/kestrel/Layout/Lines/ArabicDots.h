// Some Arabic letters differ only by having one dot or two, which run together in small or heavy print.
#pragma once

#include "Layout/StraightBlock.h"

namespace Kestrel {

// Measures the dots in the ink. The block holds what was read from it.
void CheckArabicDots(CPageBlock& block, const CStraightBlock& ink);

} // namespace Kestrel
