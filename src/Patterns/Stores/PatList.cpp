/*
 * Keeps a choice of patterns as a set of whole graphemes plus exceptions to it. For a grapheme in
 * the set only removed_ matters, for one outside it only added_, and each method first asks the
 * set which of the two applies. Add and Remove therefore often just cancel an earlier exception.
 */
#include "Patterns/Stores/PatList.h"

#include <Kestrel/Errors.h>

#include <algorithm>

namespace Kestrel {

void CPatList::Add(const CPatId& id)
{
    VSK_ASSERT(!id.IsWholeGrapheme());
    if (graphemes_.Has(id.grid))
        removed_.erase(id);
    else
        added_.insert(id);
}

void CPatList::Remove(const CPatId& id)
{
    VSK_ASSERT(!id.IsWholeGrapheme());
    if (graphemes_.Has(id.grid))
        removed_.insert(id);
    else
        added_.erase(id);
}

bool CPatList::Has(const CPatId& id) const
{
    VSK_ASSERT(!id.IsWholeGrapheme());
    return graphemes_.Has(id.grid) ? !removed_.contains(id) : added_.contains(id);
}

bool CPatList::Contains(const CPatId& id) const
{
    return id.IsWholeGrapheme() ? GetGraphemeCoverage(id.grid) != GraphemeCoverage::None : Has(id);
}

GraphemeCoverage CPatList::GetGraphemeCoverage(GridId grid) const
{
    const bool isInSet = graphemes_.Has(grid);
    const std::set<CPatId>& exceptions = isInSet ? removed_ : added_;
    // The search relies on a whole grapheme's id sorting before those of its single patterns.
    // Removing every pattern singly still gives Some, as the list does not know how many a
    // grapheme has.
    const auto first = exceptions.lower_bound(CPatId(grid));
    if (first != exceptions.end() && first->grid == grid)
        return GraphemeCoverage::Some;
    return isInSet ? GraphemeCoverage::All : GraphemeCoverage::None;
}

CGridSet CPatList::GetGraphemes(bool withPartlyHeld) const
{
    CGridSet graphemes = graphemes_;
    if (withPartlyHeld)
        for (const CPatId& id : added_)
            graphemes.Add(id.grid);
    else
        for (const CPatId& id : removed_)
            graphemes.Remove(id.grid);
    return graphemes;
}

void CPatList::Intersect(const CPatList& other)
{
    std::erase_if(added_,
                  [&](const CPatId& id) { return !other.graphemes_.Has(id.grid) && !other.added_.contains(id); });
    for (const CPatId& id : other.added_)
        if (graphemes_.Has(id.grid))
            added_.insert(id);
    // The set is narrowed only now because the steps above need it as it was.
    graphemes_ &= other.graphemes_;
    removed_.insert(other.removed_.begin(), other.removed_.end());
    // Removals may remain only for graphemes still in the set.
    std::erase_if(removed_, [&](const CPatId& id) { return !graphemes_.Has(id.grid); });
}

} // namespace Kestrel
