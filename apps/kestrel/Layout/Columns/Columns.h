// Divides a page at its gutters and puts the parts in reading order.
#pragma once

#include "Layout/Ink/Chain.h"

namespace Kestrel {

struct CDividers {
    std::vector<CRect> frames; // around a text
    std::vector<CRect> cuts;   // where the stub of a ticket is torn off
    bool mayBeSpread = false;  // the scan is as wide as two pages
};

// The letters of each part that reads from top to bottom. Tables stay whole, and so does a list with its prices: they
// read row by row. Level rules take part as chains without letters: no column runs on across one.
std::vector<CBlobList> DivideIntoColumns(std::span<const CChain> chains, int letterSize,
                                         const CDividers& dividers = {});

} // namespace Kestrel
