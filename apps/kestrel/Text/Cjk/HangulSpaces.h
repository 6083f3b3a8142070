// Syllables stand in equal steps, and a space makes one of them longer. The white between their ink tells much less: it
// depends on the letters, and some faces leave as much of it between two syllables as others between two words.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

void SettleHangulSpaces(std::span<CPageBlock> blocks);

} // namespace Kestrel
