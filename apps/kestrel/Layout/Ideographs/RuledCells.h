// Tables with rules between their cells.
#pragma once

#include "Layout/Rulings.h"

namespace Kestrel {

// The pieces of a column in parts, each of which reads row by row: those of a cell, where the text of several cells
// runs over more than one line, or else all that stands between such rows of a table. The size is that of an ideograph.
std::vector<CBlobList> PartRuledCells(const CBlobList& column, const CRules& rules, int size);

} // namespace Kestrel
