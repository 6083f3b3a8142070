// The short strings of punctuation that are known to stand before or after a word.
#pragma once

#include <Kestrel/UnicodeSet.h>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

struct CBaseLanguage;
class CContextVariant;

class CPunctSet {
public:
    CPunctSet() = default;
    explicit CPunctSet(std::u16string_view patterns) { AddPatterns(patterns); }

    void Add(std::u16string_view pattern);
    // Patterns with blanks between them. One that holds a bullet is added for every kind of bullet.
    void AddPatterns(std::u16string_view patterns);
    void AddAll(const CPunctSet& other);

    bool IsEmpty() const { return byLength_.empty(); }
    Vsk::CUnicodeSet GetCharacters() const;

    // A pattern that the letters [from, to) can spell; of several, the one added last.
    std::optional<std::u16string_view> FindPattern(const CContextVariant& variant, int from, int to,
                                                   bool slashForParentheses = false) const;
    // The longest pattern that starts at `from` and does not reach beyond `to`.
    std::optional<std::u16string_view> FindLongestPattern(const CContextVariant& variant, int from, int to) const;

private:
    // For each length, its patterns back to back in the order in which they were added.
    std::vector<std::u16string> byLength_;
};

// Add the punctuation that the language puts before or after its words.
void AddLeadingPunctuation(CPunctSet& set, const CBaseLanguage& language);
void AddTrailingPunctuation(CPunctSet& set, const CBaseLanguage& language);
// Signs, currencies and units around numbers.
const CPunctSet& NumberLeadingPunctuation();
const CPunctSet& NumberTrailingPunctuation();

} // namespace Kestrel
