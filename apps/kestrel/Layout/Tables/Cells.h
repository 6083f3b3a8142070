// Texts that stand side by side where a row would mix them: the cells of a table, or the addresses of a letterhead.
#pragma once

#include "Layout/PageScript.h"
#include "Layout/Picture/Rulings.h"

#include <functional>

namespace Kestrel {

// Returns the boxes of the lines in a cell, from top to bottom.
using CLineFinder = std::function<std::vector<CRect>(const CBlobList&)>;

// The letters of a column in parts, each of which reads row by row. A column whose rows run through is one part.
// Where letters do not line up by their boxes, the lines are found by the finder, and only rules part cells.
std::vector<CBlobList> PartCells(const CBlobList& column, const CRules& rules, int letterSize, CPageScript script,
                                 const CLineFinder& findLines = nullptr);

} // namespace Kestrel
