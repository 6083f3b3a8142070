// ¥ and ₩ look like the letters Y and W, and like many an ideograph, but for their bars. The ink tells.
#pragma once

#include "Layout/StraightBlock.h"

namespace Kestrel {

// Looks at what stands before the amounts of a block. The block holds what was read from the ink.
void CheckCurrencySigns(CPageBlock& block, const CStraightBlock& ink);

} // namespace Kestrel
