// What the size and place of a mark say, where the library goes by its shape and by the words around it.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Takes the blocks of a page. Tells en dashes from em dashes, lone figures from letters and the case of Vietnamese
// letters, joins loose quotation marks to their words, and parts the words that were joined across a plain space.
void RefineTypography(std::span<CPageBlock> blocks);

} // namespace Kestrel
