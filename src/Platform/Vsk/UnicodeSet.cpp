/*
 * Keeps a set of UTF-16 units as bits in 64-bit words, with only as many words as the highest unit
 * needs. The last word is never left zero: adding sets a bit in a word that it appends at the end,
 * and the operations here that clear bits finish with Trim. Contains relies on this when it
 * compares lengths, and the operations on two sets treat absent words as zero.
 */
#include <Kestrel/UnicodeSet.h>

#include <algorithm>
#include <bit>

namespace Vsk {

bool CUnicodeSet::HasOneOf(std::u16string_view units) const
{
    return std::ranges::any_of(
        units, [this](char16_t unit) { return Has(unit); });
}

bool CUnicodeSet::HasAllOf(std::u16string_view units) const
{
    return std::ranges::all_of(
        units, [this](char16_t unit) { return Has(unit); });
}

bool CUnicodeSet::Intersects(const CUnicodeSet& other) const
{
    for (size_t i = 0; i < std::min(words_.size(), other.words_.size()); ++i)
        if ((words_[i] & other.words_[i]) != 0)
            return true;
    return false;
}

bool CUnicodeSet::Contains(const CUnicodeSet& other) const
{
    // With no zero words at the end, a longer `other` must hold a unit beyond this set.
    return other.words_.size() <= words_.size()
           && std::equal(
               other.words_.begin(), other.words_.end(), words_.begin(),
               [](uint64_t theirs, uint64_t ours) { return (theirs & ~ours) == 0; });
}

int CUnicodeSet::Count() const
{
    int count = 0;
    for (const uint64_t word : words_)
        count += std::popcount(word);
    return count;
}

void CUnicodeSet::Add(char16_t unit)
{
    const size_t index = unit / WordBits;
    if (index >= words_.size())
        words_.resize(index + 1);
    words_[index] |= uint64_t{ 1 } << unit % WordBits;
}

void CUnicodeSet::Add(std::u16string_view units)
{
    for (const char16_t unit : units)
        Add(unit);
}

void CUnicodeSet::AddRange(char16_t first, char16_t last)
{
    if (first > last)
        return;
    // Adding the last unit first makes the array long enough for the loop, which then leaves that
    // unit out. For 0 to 64 the loop fills word 0 in one step and stops.
    Add(last);
    for (int unit = first; unit < last;) {
        const bool isWholeWord = unit % WordBits == 0 && last - unit >= WordBits;
        words_[unit / WordBits] |= isWholeWord ? ~uint64_t{ 0 } : uint64_t{ 1 } << unit % WordBits;
        unit += isWholeWord ? WordBits : 1;
    }
}

void CUnicodeSet::Remove(char16_t unit)
{
    // The test keeps the index in range and makes sure that the exclusive or clears the bit
    // instead of setting it.
    if (Has(unit)) {
        words_[unit / WordBits] ^= uint64_t{ 1 } << unit % WordBits;
        Trim();
    }
}

CUnicodeSet& CUnicodeSet::operator|=(const CUnicodeSet& other)
{
    words_.resize(std::max(words_.size(), other.words_.size()));
    for (size_t i = 0; i < other.words_.size(); ++i)
        words_[i] |= other.words_[i];
    return *this;
}

CUnicodeSet& CUnicodeSet::operator&=(const CUnicodeSet& other)
{
    words_.resize(std::min(words_.size(), other.words_.size()));
    for (size_t i = 0; i < words_.size(); ++i)
        words_[i] &= other.words_[i];
    Trim();
    return *this;
}

CUnicodeSet& CUnicodeSet::operator-=(const CUnicodeSet& other)
{
    for (size_t i = 0; i < std::min(words_.size(), other.words_.size()); ++i)
        words_[i] &= ~other.words_[i];
    Trim();
    return *this;
}

int CUnicodeSet::FirstFrom(int unit) const
{
    // The shift drops the units below the start. From 3 in a set of only 70, word 0 gives nothing,
    // `unit` becomes 64, and six zero bits in word 1 lead to 70.
    for (size_t index = unit / WordBits; index < words_.size(); unit = ++index * WordBits)
        if (const uint64_t rest = words_[index] >> unit % WordBits; rest != 0)
            return unit + std::countr_zero(rest);
    return UnitCount;
}

void CUnicodeSet::Trim()
{
    while (!words_.empty() && words_.back() == 0)
        words_.pop_back();
}

} // namespace Vsk
