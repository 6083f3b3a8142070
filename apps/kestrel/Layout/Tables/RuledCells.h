// Tables with rules between their cells.
#pragma once

#include "Layout/Picture/Rulings.h"

#include <functional>

namespace Kestrel {

// Returns the boxes of the lines in a cell, from top to bottom.
using CLineFinder = std::function<std::vector<CRect>(const CBlobList&)>;

// The pieces of a column in parts, each of which reads row by row: those of a cell, where the text of a cell runs over
// more than one line, or else all that stands between such rows of a table. The size is that of an ideograph, or as
// much for letters.
std::vector<CBlobList> PartRuledCells(const CBlobList& column, const CRules& rules, int size, bool isRightToLeft,
                                      const CLineFinder& findLines);

} // namespace Kestrel
