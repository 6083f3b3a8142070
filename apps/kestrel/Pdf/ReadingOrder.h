// The order in which the lines of a page are read, from that in which they were painted and from where they stand.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// Whether the line of that index belongs to one paragraph or table with the line before it.
bool ContinuesPassage(std::span<const CLayerLine> lines, size_t index);

// Programs paint columns and the rows of tables as they are to be read, but running heads, captions, tables and page
// numbers often before or after all the text. These go where they stand.
std::vector<CLayerLine> PutInReadingOrder(std::vector<CLayerLine> lines);

} // namespace Kestrel
