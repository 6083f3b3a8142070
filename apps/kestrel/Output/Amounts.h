// The commas, points and euro signs of amounts, which the rest of the page tells.
#pragma once

#include "Output/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <span>

namespace Kestrel {

// Whether the page sets off thousands by commas, as in "1,234.56".
bool HasAmountWithComma(std::span<CPageBlock> blocks);

// No amount has two points, so the first of "1.234.56" is a comma that has lost its tail. Telephone numbers and
// addresses such as 192.168.10.1 keep theirs. The size is that of the figures.
void RestoreCommas(std::span<CTextCharacter* const> characters, int size);

// Of the prices of a page in one currency, all have a comma before the cents or all have a point. A small € passes for
// a C or an E.
void SettlePrices(std::span<CPageBlock> blocks);

} // namespace Kestrel
