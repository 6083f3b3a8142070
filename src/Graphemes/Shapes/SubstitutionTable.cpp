/*
 * Collects substitutions in a list and freezes them into a table that finds the entries of a
 * grapheme by index. The constructor sorts the entries by source, drops repeats and computes where
 * each source begins; GetEntries then returns a span into the table, valid only while the table
 * lives.
 */
#include "Graphemes/Shapes/SubstitutionTable.h"

#include <Kestrel/Errors.h>

#include <algorithm>
#include <numeric>
#include <tuple>

namespace Kestrel {

void CSubstitutionList::Add(GridId from, GridId to, int weight, std::uint32_t conditions)
{
    VSK_ASSERT(from != to && from >= 0 && from < GridIdLimit);
    entries_.push_back({ from, to, weight, conditions });
}

void CSubstitutionList::AddPair(std::string_view from, std::string_view to, int weight, std::uint32_t conditions)
{
    Add(GetGridByName(from), GetGridByName(to), weight, conditions);
}

void CSubstitutionList::AddGroup(std::string_view names, int weight, std::uint32_t conditions)
{
    const CGridArray members = MakeGridArray(names);
    for (const GridId& from : members) {
        // Addresses are compared, not ids, so three names give six entries. A name given twice
        // would reach Add with equal ends and fail its assertion.
        for (const GridId& to : members)
            if (&from != &to)
                Add(from, to, weight, conditions);
    }
}

CSubstitutionTable::CSubstitutionTable(const CSubstitutionList& list) : entries_(list.GetEntries())
{
    // The negated weight puts the heaviest of equal entries first, and that is the one std::unique
    // keeps: of -3 and 0, 0 stays.
    std::ranges::sort(
        entries_, {},
        [](const CSubstitution& entry) { return std::tuple(entry.from, entry.to, entry.conditions, -entry.weight); });
    const auto isRepeat = [](const CSubstitution& x, const CSubstitution& y) {
        return x.from == y.from && x.to == y.to && x.conditions == y.conditions;
    };
    entries_.erase(std::unique(entries_.begin(), entries_.end(), isRepeat), entries_.end());

    // Sources 2, 2 and 5 give seven slots that sum to 0 0 0 2 2 2 3, so source 5 owns entries 2 up
    // to 3.
    firstEntries_.resize(entries_.empty() ? 1 : entries_.back().from + 2);
    for (const CSubstitution& entry : entries_)
        ++firstEntries_[entry.from + 1];
    std::partial_sum(firstEntries_.begin(), firstEntries_.end(), firstEntries_.begin());
}

std::span<const CSubstitution> CSubstitutionTable::GetEntries(GridId from) const
{
    if (from < 0 || from >= std::ssize(firstEntries_) - 1)
        return {};
    return { entries_.data() + firstEntries_[from], entries_.data() + firstEntries_[from + 1] };
}

bool CSubstitutionTable::Has(GridId from, GridId to) const
{
    return std::ranges::any_of(
        GetEntries(from), [to](const CSubstitution& entry) { return entry.to == to; });
}

// An entry needs all the bits asked for, so conditions of 0 accept every entry.
void CSubstitutionTable::AddSourcesTo(CGridSet& graphemes, std::uint32_t conditions) const
{
    for (const CSubstitution& entry : entries_)
        if ((entry.conditions & conditions) == conditions && graphemes.Has(entry.to))
            graphemes.Add(entry.from);
}

} // namespace Kestrel
