// The library has one closing quotation mark, the straight one.
#pragma once

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// A quotation that began with „ ends with the mark of its language: “ or ”.
void CloseLowQuotes(std::span<CPageBlock> blocks);

} // namespace Kestrel
