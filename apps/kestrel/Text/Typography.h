// What the size and place of a mark say, where the library goes by its shape and by the words around it.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// NumberedLists: puts a list that is set in columns into the order of its numbers.
void OrderNumberedLists(std::span<CPageBlock> blocks);

// Takes the blocks of a page, and applies the rules for dashes, signs, figures, letters and spaces to their lines.
void RefineTypography(std::span<CPageBlock> blocks);

// Quotes: the library has one closing mark, the straight one. A quotation that began with „ ends with the mark of its
// language: “ or ”.
void CloseLowQuotes(std::span<CPageBlock> blocks);

} // namespace Kestrel
