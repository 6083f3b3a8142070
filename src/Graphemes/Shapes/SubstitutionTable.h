// Directed pairs of graphemes: what was read as `from` may in truth be `to`. A table never changes once it is made.
#pragma once

#include "Graphemes/Containers/GridSet.h"

#include <span>

namespace Kestrel {

struct CSubstitution {
    GridId from;
    GridId to;
    int weight = 0; // 0, or a negative penalty
    // Bits whose meaning belongs to the table's owner; an entry without any always applies.
    std::uint32_t conditions = 0;
};

// Collects the entries of a table. An unknown name, or a grapheme paired with itself, is an internal error.
class CSubstitutionList {
public:
    void Add(GridId from, GridId to, int weight = 0, std::uint32_t conditions = 0);
    void AddPair(std::string_view from, std::string_view to, int weight = 0, std::uint32_t conditions = 0);
    // Every ordered pair of the blank-separated names.
    void AddGroup(std::string_view names, int weight = 0, std::uint32_t conditions = 0);

    const std::vector<CSubstitution>& GetEntries() const { return entries_; }

private:
    std::vector<CSubstitution> entries_;
};

class CSubstitutionTable {
public:
    // Of entries that differ only in their weight, the one with the smallest penalty stays.
    explicit CSubstitutionTable(const CSubstitutionList& list);

    // Ordered by target, then by conditions.
    std::span<const CSubstitution> GetEntries(GridId from) const;
    bool Has(GridId from, GridId to) const;
    // Adds the source of every entry that leads into the set and carries all the conditions. The set grows during the
    // one pass, which goes by ascending source.
    void AddSourcesTo(CGridSet& graphemes, std::uint32_t conditions) const;

private:
    std::vector<CSubstitution> entries_;
    // Where the entries of each source begin, up to one past the largest source.
    std::vector<int> firstEntries_;
};

} // namespace Kestrel
