// A word of flags, each named by a value of an enumeration that holds its bit mask.
#pragma once

#include <initializer_list>
#include <type_traits>

namespace Vsk {

// Keeps a set of flags in one unsigned integer as wide as the enumeration's underlying type.
// Combining and removing build a new value through FromWord, which Set, Clear and the compound
// operators assign back.
template <class Enum>
class CFlags {
public:
    using Word = std::make_unsigned_t<std::underlying_type_t<Enum>>;

    constexpr CFlags() = default;
    // Implicit, so that a single flag can stand where a set is expected, as in Has.
    constexpr CFlags(Enum flag) : word_(static_cast<Word>(flag)) {}
    constexpr CFlags(std::initializer_list<Enum> flags)
    {
        for (const Enum flag : flags)
            word_ |= static_cast<Word>(flag);
    }

    // The stored form, for files.
    static constexpr CFlags FromWord(Word word) { return static_cast<Enum>(word); }
    constexpr Word ToWord() const { return word_; }

    constexpr bool IsEmpty() const { return word_ == 0; }
    constexpr bool Has(Enum flag) const { return HasAny(flag); }
    constexpr bool HasAny(CFlags flags) const { return (word_ & flags.word_) != 0; }
    // An empty argument gives true here but false in HasAny. With 0x5 stored, 0x6 shares only 0x4:
    // enough for HasAny, not for HasAll.
    constexpr bool HasAll(CFlags flags) const { return (word_ & flags.word_) == flags.word_; }

    constexpr CFlags& Set(CFlags flags, bool on = true) { return *this = on ? *this | flags : Without(flags); }
    constexpr CFlags& Clear(CFlags flags) { return Set(flags, false); }
    // Bits that were not set stay clear, unlike with ^: 0x5 without 0x6 is 0x1, but 0x5 ^ 0x6 is
    // 0x3.
    constexpr CFlags Without(CFlags flags) const { return FromWord(word_ & ~flags.word_); }

    constexpr CFlags& operator|=(CFlags flags) { return Set(flags); }
    constexpr CFlags& operator&=(CFlags flags) { return *this = *this & flags; }
    // Found only when an operand is already a CFlags, so two bare scoped enumerators need the
    // braced list.
    friend constexpr CFlags operator|(CFlags a, CFlags b) { return FromWord(a.word_ | b.word_); }
    friend constexpr CFlags operator&(CFlags a, CFlags b) { return FromWord(a.word_ & b.word_); }
    friend constexpr CFlags operator^(CFlags a, CFlags b) { return FromWord(a.word_ ^ b.word_); }
    friend constexpr bool operator==(CFlags a, CFlags b) = default;

private:
    Word word_ = 0;
};

} // namespace Vsk
