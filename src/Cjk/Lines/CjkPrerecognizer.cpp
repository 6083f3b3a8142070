#include "Cjk/Lines/CjkPrerecognizer.h"

#include <algorithm>

namespace Kestrel {

void CCjkPrerecognizer::AddCell(CCjkPrerecognizedCell cell)
{
    if (cells_.empty() || cells_.back().end <= cell.start)
        cells_.push_back(std::move(cell));
}

const CCjkPrerecognizedCell* CCjkPrerecognizer::FindCell(int startGap) const
{
    const auto found = std::ranges::lower_bound(cells_, startGap, {}, &CCjkPrerecognizedCell::start);
    return found != cells_.end() && found->start == startGap ? &*found : nullptr;
}

const CCjkPrerecognizedCell* CCjkPrerecognizer::FindCell(CCjkCellSpan span) const
{
    const CCjkPrerecognizedCell* cell = FindCell(span.start);
    return cell != nullptr && cell->end == span.end ? cell : nullptr;
}

} // namespace Kestrel
