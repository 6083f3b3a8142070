// Families of characters: a base letter and its accented forms, one level deep.
#pragma once

#include "Graphemes/Accents/AccentKind.h"
#include "Graphemes/Containers/GridMap.h"

namespace Kestrel {

struct CLetterAccentEntry {
    char16_t base = 0;        // 0 for a letter without an accent
    char16_t nextMember = 0;  // of the same family
    char16_t firstMember = 0; // of a base letter's family
    AccentKind kind = AccentKind::None;
};

class CLetterAccentTable {
public:
    void Add(char16_t letter, char16_t base, AccentKind kind);

    const CLetterAccentEntry& operator[](char16_t letter) const { return entries_[letter]; }
    bool IsAccented(char16_t letter) const { return entries_[letter].base != 0; }
    // The letter itself when it has no accent. The base of "i" is the dotless i.
    char16_t GetBase(char16_t letter) const { return IsAccented(letter) ? entries_[letter].base : letter; }
    // The base letter, then all its accented forms.
    std::u16string GetFamily(char16_t letter) const;

    // The letter with this accent, or 0. No accent gives the letter itself only when it has no family.
    char16_t Compose(char16_t letter, AccentKind kind) const;

private:
    CGridMap<CLetterAccentEntry> entries_;
};

const CLetterAccentTable& GetLetterAccentTable();

} // namespace Kestrel
