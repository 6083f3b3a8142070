// Ordered pairs of characters that a rule looks for in neighbouring letters.
#pragma once

#include <initializer_list>
#include <string_view>
#include <utility>
#include <vector>

namespace Kestrel {

class CCharacterPairSet {
public:
    // Each row pairs every symbol of its first list of names with every symbol of its second.
    CCharacterPairSet(std::initializer_list<std::pair<std::string_view, std::string_view>> names);

    // Over every combination of a character of `firsts` with one of `seconds`.
    bool HasAnyPair(std::u16string_view firsts, std::u16string_view seconds) const;
    bool HasAllPairs(std::u16string_view firsts, std::u16string_view seconds) const;

private:
    std::vector<std::pair<char16_t, char16_t>> pairs_;

    bool Has(char16_t first, char16_t second) const;
};

// Signs that hardly ever follow each other, and so betray one sign read as two.
const CCharacterPairSet& SymbolPairs();
// Signs that may follow each other inside a number.
const CCharacterPairSet& NumberPunctuationPairs();

} // namespace Kestrel
