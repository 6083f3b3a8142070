/*
 * Assigns graphemes to classes, each known by one representative. The table is indexed by grapheme
 * and grows on demand, with new entries standing for themselves. The set of representatives keeps
 * one class from swallowing the head of another.
 */
#include "Graphemes/Shapes/GraphemeClasses.h"

#include <Kestrel/Errors.h>

namespace Kestrel {

CGraphemeClasses::CGraphemeClasses(std::initializer_list<std::string_view> classes)
{
    for (const std::string_view names : classes)
        AddClass(MakeGridArray(names));
}

void CGraphemeClasses::AddClassMembers(GridId representative, const CGridSet& members)
{
    VSK_ASSERT(IsValidGrid(representative) && !members.Intersects(representatives_));
    SetClass(representative, representative);
    representatives_.Add(representative);
    for (const GridId member : members) {
        VSK_ASSERT(GetClass(member) == member);
        SetClass(member, representative);
    }
}

void CGraphemeClasses::AddClass(const CGridArray& members)
{
    VSK_ASSERT(!members.empty());
    // The first name in a list becomes the representative, so the order of the names matters.
    const GridId representative = members.front();
    for (const GridId member : members) {
        VSK_ASSERT(member == representative || !representatives_.Has(member));
        SetClass(member, representative);
    }
    representatives_.Add(representative);
}

void CGraphemeClasses::SetClass(GridId grid, GridId representative)
{
    // Setting the same class twice is allowed, but moving a grapheme from one class to another is
    // not.
    VSK_ASSERT(grid < FirstUserGrid && (GetClass(grid) == grid || GetClass(grid) == representative));
    // With three entries and grapheme 5, the entries 3, 4 and 5 are added, each as its own class.
    while (std::ssize(classOf_) <= grid)
        classOf_.push_back(static_cast<GridId>(classOf_.size()));
    classOf_[grid] = representative;
}

} // namespace Kestrel
