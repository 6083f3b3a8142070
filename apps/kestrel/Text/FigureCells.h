// Tables hold figures that stand alone, where neither a word nor another figure tells them from letters.
#pragma once

#include <Kestrel/PageBlock.h>

namespace Kestrel {

// In a column of numbers, what looks like a figure is one: "П" is 11 there, and "I" a 1. An amount such as "7 00"
// gets the point that it has lost.
void RestoreFigureCells(CPageBlock& block);

} // namespace Kestrel
