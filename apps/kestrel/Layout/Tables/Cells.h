// Texts that stand side by side with their lines out of step: the addresses of a letterhead, or the cells of a table
// when some have more lines than their neighbours.
#pragma once

#include "Layout/Picture/Rulings.h"

namespace Kestrel {

// The letters of a column in parts, each of which reads row by row. A column whose rows run through is one part. No
// cell reaches across a rule.
std::vector<CBlobList> PartCells(const CBlobList& column, const CRules& rules, int letterSize, bool isRightToLeft);

} // namespace Kestrel
