// Whether a horizontal rule of a table or a form runs through a line that the host has found, so that the line is
// nothing but the rule.
#pragma once

#include <Kestrel/PageBlock.h>

namespace Kestrel {

// The part of a rule that lies within the block, with a margin of two rows. Empty when there is none.
CRect GetSeparatorRect(const CPageBlock& block, const CBlockSeparator& separator);

bool IsLineCoveredBySeparator(const CPageBlock& block, const CBlockLine& line, const CBlockSeparator& separator);
bool IsLineCoveredBySeparator(const CPageBlock& block, int lineIndex);

} // namespace Kestrel
