// Classes of look-alikes, for code that must not tell certain graphemes apart.
#pragma once

#include "Graphemes/Containers/GridSet.h"

namespace Kestrel {

class CGraphemeClasses {
public:
    // One name list for each class, its representative first: { "| l I 1", "U u1" }.
    CGraphemeClasses(std::initializer_list<std::string_view> classes = {});

    // The members must be in no class yet.
    void AddClassMembers(GridId representative, const CGridSet& members);

    // A grapheme in no class is its own representative.
    GridId GetClass(GridId grid) const
    {
        return static_cast<std::uint32_t>(grid) < classOf_.size() ? classOf_[grid] : grid;
    }
    const CGridSet& Representatives() const { return representatives_; }

private:
    std::vector<GridId> classOf_;
    CGridSet representatives_;

    void AddClass(const CGridArray& members);
    void SetClass(GridId grid, GridId representative);
};

} // namespace Kestrel
