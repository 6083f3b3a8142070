#include "Graphemes/Containers/GridSet.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Platform/Vsk/Archive.h"
#include "Platform/Vsk/Strings.h"

#include <Kestrel/Utf8.h>

#include <algorithm>
#include <bit>

namespace Kestrel {
namespace {

// In an archive a set is a mask of its non-empty pages, then those pages.
constexpr size_t PageWords = 8;
constexpr size_t PageCount = 256;
constexpr size_t MaskWords = PageCount / 64;

} // namespace

CGridSet::CGridSet(std::initializer_list<GridId> grids)
{
    for (const GridId grid : grids)
        Add(grid);
}

CGridSet::CGridSet(std::string_view names)
{
    for (const std::string_view name : Vsk::Split(names))
        if (!AddKeyword(name))
            Add(GetGridByName(name));
}

CGridSet::CGridSet(std::u16string_view names)
{
    VSK_ASSERT(Parse(names));
}

void CGridSet::Add(GridId grid)
{
    VSK_ASSERT(grid >= 0 && grid < GridIdLimit);
    const size_t index = grid / WordBits;
    if (index >= words_.size())
        words_.resize(index + 1);
    words_[index] |= BitOf(grid);
}

void CGridSet::AddRange(GridId first, GridId last)
{
    if (first > last)
        return;
    Add(first);
    Add(last);
    for (GridId grid = first; grid < last;) {
        const bool isWholeWord = grid % WordBits == 0 && last - grid >= WordBits;
        words_[grid / WordBits] |= isWholeWord ? ~uint64_t{ 0 } : BitOf(grid);
        grid += isWholeWord ? WordBits : 1;
    }
}

void CGridSet::Remove(GridId grid)
{
    if (Has(grid))
        words_[grid / WordBits] &= ~BitOf(grid);
}

void CGridSet::AddAllValid()
{
    *this |= AllValid();
}

bool CGridSet::IsEmpty() const
{
    return FindFrom(0) == GridIdLimit;
}

int CGridSet::GetCount() const
{
    int count = 0;
    for (const uint64_t word : words_)
        count += std::popcount(word);
    return count;
}

bool CGridSet::IsSubsetOf(const CGridSet& other) const
{
    for (size_t i = 0; i < words_.size(); ++i)
        if ((words_[i] & ~other.WordAt(i)) != 0)
            return false;
    return true;
}

bool CGridSet::Intersects(const CGridSet& other) const
{
    for (size_t i = 0; i < std::min(words_.size(), other.words_.size()); ++i)
        if ((words_[i] & other.words_[i]) != 0)
            return true;
    return false;
}

bool CGridSet::HasAllValid() const
{
    return AllValid().IsSubsetOf(*this);
}

bool CGridSet::HasNonCanonicalMembers() const
{
    return Intersects(GetNonCanonicalGrids());
}

CGridSet& CGridSet::operator|=(const CGridSet& other)
{
    words_.resize(std::max(words_.size(), other.words_.size()));
    for (size_t i = 0; i < other.words_.size(); ++i)
        words_[i] |= other.words_[i];
    return *this;
}

CGridSet& CGridSet::operator&=(const CGridSet& other)
{
    words_.resize(std::min(words_.size(), other.words_.size()));
    for (size_t i = 0; i < words_.size(); ++i)
        words_[i] &= other.words_[i];
    return *this;
}

CGridSet& CGridSet::operator-=(const CGridSet& other)
{
    for (size_t i = 0; i < std::min(words_.size(), other.words_.size()); ++i)
        words_[i] &= ~other.words_[i];
    return *this;
}

int CGridSet::Compare(const CGridSet& left, const CGridSet& right)
{
    for (size_t i = 0; i < std::max(left.words_.size(), right.words_.size()); ++i) {
        // The first byte that differs decides.
        if (left.WordAt(i) != right.WordAt(i))
            return __builtin_bswap64(left.WordAt(i)) < __builtin_bswap64(right.WordAt(i)) ? -1 : 1;
    }
    return 0;
}

GridId CGridSet::FindFrom(GridId first) const
{
    uint64_t mask = ~uint64_t{ 0 } << first % WordBits;
    for (size_t i = first / WordBits; i < words_.size(); ++i) {
        if (const uint64_t word = words_[i] & mask; word != 0)
            return static_cast<GridId>(i * WordBits + std::countr_zero(word));
        mask = ~uint64_t{ 0 };
    }
    return GridIdLimit;
}

bool CGridSet::AddKeyword(std::string_view name)
{
    if (Languages::IsKeyword(name, "@ALL"))
        AddAllValid();
    else if (Languages::IsKeyword(name, "@CJK"))
        *this |= CjkGraphemes();
    else
        return false;
    return true;
}

std::u16string CGridSet::ToString() const
{
    if (HasAllValid())
        return u"@ALL";
    if (*this == CjkGraphemes())
        return u"@CJK";
    std::u16string names;
    for (const GridId grid : *this)
        names += (names.empty() ? u"" : u" ") + GetGridName(grid);
    return names;
}

bool CGridSet::Parse(std::u16string_view names)
{
    Clear();
    for (const std::u16string_view name : Vsk::Split(names)) {
        if (AddKeyword(Vsk::ToUtf8(name)))
            continue;
        const std::optional<GridId> grid = FindGridByUnicodeName(name);
        if (!grid)
            return false;
        Add(*grid);
    }
    return true;
}

void CGridSet::Read(Vsk::CArchive& archive)
{
    Clear();
    const std::vector<uint64_t> mask = archive.ReadArray<uint64_t>(MaskWords);
    for (size_t page = 0; page < PageCount; ++page) {
        if ((mask[page / WordBits] >> page % WordBits & 1) == 0)
            continue;
        words_.resize(page * PageWords);
        for (size_t i = 0; i < PageWords; ++i)
            words_.push_back(archive.Read<uint64_t>());
    }
}

void CGridSet::Write(Vsk::CArchive& archive) const
{
    uint64_t mask[MaskWords] = {};
    std::vector<uint64_t> pages;
    for (size_t page = 0; page * PageWords < words_.size(); ++page) {
        if (static_cast<size_t>(FindFrom(static_cast<GridId>(page * PageWords * WordBits)))
            >= (page + 1) * PageWords * WordBits)
            continue;
        mask[page / WordBits] |= uint64_t{ 1 } << page % WordBits;
        for (size_t i = 0; i < PageWords; ++i)
            pages.push_back(WordAt(page * PageWords + i));
    }
    archive.WriteArray<uint64_t>(mask);
    archive.WriteArray<uint64_t>(pages);
}

CGridArray MakeGridArray(std::string_view names)
{
    CGridArray grids;
    for (const std::string_view name : Vsk::Split(names))
        grids.push_back(GetGridByName(name));
    return grids;
}

} // namespace Kestrel
