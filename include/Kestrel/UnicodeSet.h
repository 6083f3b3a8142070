// A set of UTF-16 units, walked in ascending order.
#pragma once

#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

namespace Vsk {

// A bitmap in 64-bit words, where unit n is bit n % 64 of word n / 64 and the vector reaches no
// further than the highest member. Since the last word is never zero, emptiness and equality can
// be read straight from the vector. Iterators hold a pointer to the set and search it at each
// step, so the set must outlive them. A surrogate pair counts as two separate members.
class CUnicodeSet {
public:
    class CIterator {
    public:
        using iterator_category = std::forward_iterator_tag;
        using value_type = char16_t;
        using difference_type = int;
        using pointer = void;
        using reference = char16_t;

        CIterator() = default;
        CIterator(const CUnicodeSet* set, int unit) : set_(set), unit_(unit) {}

        char16_t operator*() const { return static_cast<char16_t>(unit_); }
        CIterator& operator++() { return *this = { set_, set_->FirstFrom(unit_ + 1) }; }
        CIterator operator++(int)
        {
            const CIterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const CIterator&) const = default;

    private:
        const CUnicodeSet* set_ = nullptr;
        // An int, because the end position 0x10000 does not fit in char16_t.
        int unit_ = 0;
    };

    CUnicodeSet() = default;
    explicit CUnicodeSet(std::u16string_view units) { Add(units); }

    bool Has(char16_t unit) const
    {
        const size_t index = unit / WordBits;
        // Units past the stored words are absent. For 0x41, which is 65, this tests bit 1 of word
        // 1.
        return index < words_.size() && (words_[index] >> unit % WordBits & 1) != 0;
    }
    bool HasOneOf(std::u16string_view units) const;
    bool HasAllOf(std::u16string_view units) const;
    bool Intersects(const CUnicodeSet& other) const;
    bool Contains(const CUnicodeSet& other) const;
    bool IsEmpty() const { return words_.empty(); }
    int Count() const;

    void Add(char16_t unit);
    void Add(std::u16string_view units);
    void AddRange(char16_t first, char16_t last); // both included
    void Remove(char16_t unit);
    void Clear() { words_.clear(); }

    CUnicodeSet& operator|=(const CUnicodeSet& other);
    CUnicodeSet& operator&=(const CUnicodeSet& other);
    CUnicodeSet& operator-=(const CUnicodeSet& other);
    // The left operand is a copy, so the caller's set stays unchanged. The move is needed because
    // the compound operator returns an lvalue reference, which would otherwise be copied.
    friend CUnicodeSet operator|(CUnicodeSet a, const CUnicodeSet& b) { return std::move(a |= b); }
    friend CUnicodeSet operator&(CUnicodeSet a, const CUnicodeSet& b) { return std::move(a &= b); }
    friend CUnicodeSet operator-(CUnicodeSet a, const CUnicodeSet& b) { return std::move(a -= b); }
    bool operator==(const CUnicodeSet&) const = default;

    CIterator begin() const { return { this, FirstFrom(0) }; }
    CIterator end() const { return { this, UnitCount }; }
    std::u16string ToString() const { return { begin(), end() }; }

private:
    static constexpr int WordBits = 64;
    static constexpr int UnitCount = 0x10000;

    // Must give UnitCount when no member is left, or a walk would never meet end().
    int FirstFrom(int unit) const;
    void Trim();

    std::vector<uint64_t> words_; // the last word is never zero
};

} // namespace Vsk
