/*
 * Tells whether a rule in a table cell or in ruled text hides so much of a line's body, from mean
 * line to base line, that the line counts as covered.
 */
#include "Lines/SeparatorCover.h"

namespace Kestrel {

CRect GetSeparatorRect(const CPageBlock& block, const CBlockSeparator& separator)
{
    const CRect rect = separator.area.GetRectWithin(block.area.GetRect());
    // An empty rect must stay empty, and the margin would give it rows.
    return rect.IsEmpty() ? rect : rect.Inflated(0, 2);
}

bool IsLineCoveredBySeparator(const CPageBlock& block, const CBlockLine& line, const CBlockSeparator& separator)
{
    if (block.kind != BlockKind::TableCell && block.kind != BlockKind::RuledText)
        return false;
    const CRect body = block.area.GetRectWithin({ 0, line.meanLine, CBlockLine::NoRightLimit, line.baseLine });
    const CRect covered = GetSeparatorRect(block, separator) & body;
    const int harmlessRows = (block.kind == BlockKind::RuledText ? 2 : 1) * (line.XHeight() / 3);
    // The thickness caps the height because the margin adds rows of its own. At an x-height of 30,
    // a rule 12 thick can cover a line in a cell, where the limit is 10 rows, but not in ruled
    // text, where it is 20.
    return std::min(covered.Height(), separator.thickness) > harmlessRows && covered.Width() >= body.Width() / 10;
}

bool IsLineCoveredBySeparator(const CPageBlock& block, int lineIndex)
{
    return std::ranges::any_of(
        block.horizontalSeparators,
        [&](const CBlockSeparator& separator) {
            return IsLineCoveredBySeparator(block, block.lines.at(lineIndex), separator);
        });
}

} // namespace Kestrel
