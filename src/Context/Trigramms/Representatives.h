// Trigrams are kept over small codes, not over letters: letters that a language treats as the same, such as the two
// cases, share one code, their representative.
#pragma once

#include "Graphemes/Containers/GridMap.h"
#include "Graphemes/Languages/LanguageIdSet.h"

#include <Kestrel/Errors.h>

#include <array>
#include <bitset>
#include <map>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_TRIGRAMMS_TOO_MANY_REPRESENTATIVES{
    "ERR_KS_TRIGRAMMS_TOO_MANY_REPRESENTATIVES",
    "the trigrams of a language may have no more than %0 classes of letters"
};

// Code 0 is no letter.
using LetterCode = std::uint8_t;
inline constexpr int LetterCodeLimit = 80;
using CodeSet = std::bitset<LetterCodeLimit>;
// For each code, the codes that it may stand for.
using CodeRelation = std::array<CodeSet, LetterCodeLimit>;

class CRepresentativeCounter {
public:
    LetterCode Allocate();
    // The codes in use, 0 included.
    int GetCount() const { return count_; }

private:
    int count_ = 1;
};

// Which letters may be written for which. The relation is transitive but not symmetric: е is printed for ё.
class CLetterEquivalence {
public:
    void AddEquivalence(char16_t letter, char16_t substitute);
    // Relates the case forms and other written forms among the letters; the unknown symbol substitutes for each.
    void AddCaseEquivalences(const Vsk::CUnicodeSet& letters, LanguageId language);
    void JoinAll(const Vsk::CUnicodeSet& letters);

    // The letter and its substitutes.
    Vsk::CUnicodeSet GetClass(char16_t letter) const;
    void ExtendSet(Vsk::CUnicodeSet& letters) const;

private:
    std::map<char16_t, Vsk::CUnicodeSet> substitutes_;
};

class CLetterToReprTable {
public:
    // Letters that substitute for each other get one code.
    void Build(CRepresentativeCounter& counter, const CLetterEquivalence& equivalence, const Vsk::CUnicodeSet& letters);

    LetterCode operator[](char16_t letter) const { return codes_[letter]; }
    const Vsk::CUnicodeSet& Letters() const { return letters_; }
    // A letter without a code sets bit 0.
    CodeSet GetReprMask(const Vsk::CUnicodeSet& letters) const;
    // One byte for each letter.
    std::string Encode(std::u16string_view text) const;

private:
    CGridMap<LetterCode> codes_;
    Vsk::CUnicodeSet letters_;
};

CodeRelation BuildSubstitutionRelation(const CLetterEquivalence& equivalence, const CLetterToReprTable& codes);

// Every text that the language's conversions make of the letter, at any position in a word; repeats included.
std::vector<std::u16string> GetWrittenForms(char16_t letter, LanguageId language);

} // namespace Kestrel
