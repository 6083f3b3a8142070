// Tells figures from the letters of their shape, by what stands beside them.
#pragma once

#include "Text/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Takes the blocks of a page, whose other figures show what its ones look like.
void TellLeadingLetters(std::span<CPageBlock> blocks);

void TellFigures(CWords& words, int xHeight);

} // namespace Kestrel
