// The items of a numbered list tell what their numbers must be, and in which order items that stand side by side are
// read.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Mends an item's number that was read as letters ("I.", "to."), where that of the item before or after it says so, and
// puts a list that is set in columns into the order of its numbers.
void RestoreNumberedLists(std::span<CPageBlock> blocks);

} // namespace Kestrel
