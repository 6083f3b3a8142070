// Captions, pull quotes and boxes across a gutter: the text of the columns flows around them.
#pragma once

#include "Layout/Columns/RowSides.h"

namespace Kestrel {

// The letters of each, taken from the chains. These are sorted by row.
std::vector<CBlobList> TakeOutInsets(CChainList& chains, std::span<const CGutter> gutters, int letterSize);

} // namespace Kestrel
