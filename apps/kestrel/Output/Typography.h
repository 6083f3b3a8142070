// What the size and place of a mark say, where the library goes by its shape and by the words around it.
#pragma once

#include <Kestrel/PageBlock.h>

namespace Kestrel {

// Tells en dashes from em dashes and lone figures from letters, joins loose quotation marks to their words, and parts
// the words that were joined across a plain space.
void RefineTypography(CPageBlock& block);

} // namespace Kestrel
