/*
 * Keeps the cells sorted by their start for binary search; adding one may move the others, so
 * pointers from the lookups do not outlast it.
 */
#include "Cjk/Lines/CjkPrerecognizer.h"

#include "Platform/Vsk/Sort.h"

#include <algorithm>

namespace Kestrel {

void CCjkPrerecognizer::AddCell(CCjkPrerecognizedCell cell)
{
    // The upper bound puts a cell behind those with the same start, so a lookup by start keeps
    // finding the first.
    if (FindCell(cell) == nullptr)
        cells_.insert(std::ranges::upper_bound(cells_, cell.start, {}, &CCjkPrerecognizedCell::start), std::move(cell));
}

const CCjkPrerecognizedCell* CCjkPrerecognizer::FindCell(int startGap) const
{
    const auto found = std::ranges::lower_bound(cells_, startGap, {}, &CCjkPrerecognizedCell::start);
    return found != cells_.end() && found->start == startGap ? &*found : nullptr;
}

const CCjkPrerecognizedCell* CCjkPrerecognizer::FindCell(CCjkCellSpan span) const
{
    const auto sameStart = Vsk::FindEqual(cells_, span.start, &CCjkPrerecognizedCell::start);
    const auto found = std::ranges::find(sameStart, span.end, &CCjkPrerecognizedCell::end);
    return found != sameStart.end() ? &*found : nullptr;
}

std::vector<const CCjkPrerecognizedCell*> CCjkPrerecognizer::FindChain() const
{
    // Of the spans 0 to 2, 1 to 3 and 2 to 4, the first and the last are kept.
    std::vector<const CCjkPrerecognizedCell*> chain;
    for (const CCjkPrerecognizedCell& cell : cells_)
        if (chain.empty() || chain.back()->end <= cell.start)
            chain.push_back(&cell);
    return chain;
}

} // namespace Kestrel
