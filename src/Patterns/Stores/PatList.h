// A choice among the patterns of a store: whole graphemes, with single patterns added and removed.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Graphemes/Results/PatId.h"

#include <set>

namespace Kestrel {

enum class GraphemeCoverage { All, None, Some };

class CPatList {
public:
    CPatList() = default;
    explicit CPatList(CGridSet graphemes) : graphemes_(std::move(graphemes)) {}

    // These three take the id of a single pattern.
    void Add(const CPatId& id);
    void Remove(const CPatId& id);
    bool Has(const CPatId& id) const;
    // Also takes a whole grapheme, which the list contains when it has any pattern of it.
    bool Contains(const CPatId& id) const;

    GraphemeCoverage GetGraphemeCoverage(GridId grid) const;
    CGridSet GetGraphemes(bool withPartlyHeld) const;
    bool HasEverything() const { return removed_.empty() && graphemes_.HasAllValid(); }

    void Intersect(const CPatList& other);
    bool operator==(const CPatList&) const = default;

private:
    CGridSet graphemes_;
    std::set<CPatId> added_;   // of graphemes outside the set
    std::set<CPatId> removed_; // of graphemes in the set
};

// Stores take their filter as a pointer; the null filter admits everything.
inline bool Admits(const CPatList* filter, const CPatId& id)
{
    return filter == nullptr || filter->Contains(id);
}

} // namespace Kestrel
