#include "Cjk/Lines/CjkPrerecognizer.h"

#include <algorithm>

namespace Kestrel {

void CCjkPrerecognizer::AddCell(CCjkPrerecognizedCell cell)
{
    const auto first = std::ranges::upper_bound(cells_, cell.start, {}, &CCjkPrerecognizedCell::end);
    const auto last = std::ranges::lower_bound(cells_, cell.end, {}, &CCjkPrerecognizedCell::start);
    cells_.insert(cells_.erase(first, last), std::move(cell));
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
