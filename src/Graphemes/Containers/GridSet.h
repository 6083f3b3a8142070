// A set of grapheme ids: an alphabet, a class of shapes, what a pattern store knows.
#pragma once

#include "Graphemes/Graphemes.h"

#include <cstddef>
#include <initializer_list>
#include <iterator>
#include <vector>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

class CGridSet {
public:
    class Iterator;

    CGridSet() = default;
    CGridSet(std::initializer_list<GridId> grids);
    // From names separated by blanks; "@ALL" and "@CJK" stand for those sets. An unknown name is an internal error.
    explicit CGridSet(std::string_view names);
    explicit CGridSet(std::u16string_view names);

    static const CGridSet& AllValid();

    bool Has(GridId grid) const
    {
        const std::size_t index = static_cast<std::uint32_t>(grid) / WordBits;
        return index < words_.size() && (words_[index] & BitOf(grid)) != 0;
    }
    void Add(GridId grid);
    void AddRange(GridId first, GridId last); // both included
    void Remove(GridId grid);
    void AddAllValid();
    void Clear() { words_.clear(); }

    bool IsEmpty() const;
    int GetCount() const;
    bool IsSubsetOf(const CGridSet& other) const;
    bool Intersects(const CGridSet& other) const;
    bool HasAllValid() const;
    bool HasNonCanonicalMembers() const;

    CGridSet& operator|=(const CGridSet& other);
    CGridSet& operator&=(const CGridSet& other);
    CGridSet& operator-=(const CGridSet& other);
    friend CGridSet operator|(CGridSet left, const CGridSet& right) { return std::move(left |= right); }
    friend CGridSet operator&(CGridSet left, const CGridSet& right) { return std::move(left &= right); }
    friend CGridSet operator-(CGridSet left, const CGridSet& right) { return std::move(left -= right); }

    // -1, 0 or 1: a total order, though not that of the smallest members.
    static int Compare(const CGridSet& left, const CGridSet& right);
    bool operator==(const CGridSet& other) const { return Compare(*this, other) == 0; }

    // Members in ascending order.
    Iterator begin() const;
    Iterator end() const;

    // Parse reads what ToString writes. At an unknown name it returns false and keeps the members before it.
    std::u16string ToString() const;
    bool Parse(std::u16string_view names);

    void Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

private:
    static constexpr int WordBits = 64;

    // As long as the largest member needs, which for an alphabet is a cache line or two.
    std::vector<std::uint64_t> words_;

    static constexpr std::uint64_t BitOf(GridId grid) { return std::uint64_t{ 1 } << (grid & (WordBits - 1)); }
    std::uint64_t WordAt(std::size_t index) const { return index < words_.size() ? words_[index] : 0; }
    // The first member that is not below the id, or GridIdLimit.
    GridId FindFrom(GridId first) const;
    bool AddKeyword(std::string_view name);
};

class CGridSet::Iterator {
public:
    using iterator_category = std::forward_iterator_tag;
    using value_type = GridId;
    using difference_type = std::ptrdiff_t;
    using pointer = const GridId*;
    using reference = GridId;

    Iterator() = default;
    Iterator(const CGridSet& set, GridId grid) : set_(&set), grid_(grid) {}

    GridId operator*() const { return grid_; }
    Iterator& operator++()
    {
        grid_ = set_->FindFrom(grid_ + 1);
        return *this;
    }
    Iterator operator++(int)
    {
        const Iterator before = *this;
        ++*this;
        return before;
    }
    bool operator==(const Iterator& other) const { return grid_ == other.grid_; }

private:
    const CGridSet* set_ = nullptr;
    GridId grid_ = GridIdLimit;
};

inline CGridSet::Iterator CGridSet::begin() const
{
    return { *this, FindFrom(0) };
}

inline CGridSet::Iterator CGridSet::end() const
{
    return { *this, GridIdLimit };
}

// "( ) [ ]"_grids: a constant set, built on first use.
template <Languages::NameLiteral Names>
const CGridSet& operator""_grids()
{
    static const CGridSet grids(Names.View());
    return grids;
}

// The ids for which IsNonCanonicalGrid holds.
const CGridSet& GetNonCanonicalGrids();

// Where order or repetition matters.
using CGridArray = std::vector<GridId>;

CGridArray MakeGridArray(std::string_view names);

} // namespace Kestrel
