// Tells the cells of a table from columns of text.
#pragma once

#include "Layout/Columns/RowSides.h"

namespace Kestrel {

// Whether the rows of a table run through the channel. They have texts on both sides that begin, or have their middles,
// on the same rows.
bool PartsCells(const CChainList& chains, const CGutter& channel, int letterSize);

} // namespace Kestrel
