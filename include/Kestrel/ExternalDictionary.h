// A dictionary that the host implements itself, for words that no list can hold: a database, a check sum.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

class IExternalDictionary {
public:
    // For each letter, the characters that it may be. U+FFFD stands for a letter that could not be read, U+00AD for a
    // hyphen that may only carry the word over to the next line.
    using FuzzyWord = std::span<const std::u16string_view>;

    struct CWord {
        // One character for each letter of the fuzzy word; other answers are ignored.
        std::u16string text;
        // How far it is trusted, in percent.
        int weight = 100;
    };

    virtual ~IExternalDictionary() = default;

    // The words of the dictionary that the fuzzy word may be.
    virtual std::vector<CWord> Check(FuzzyWord word) = 0;
    // False to be asked only about words whose letters are settled but for their case.
    virtual bool AllowsSearch() const { return true; }

    // A dictionary that can tell whether some word of its own may start with these letters guides the search for words.
    virtual bool KnowsPrefixes() const { return false; }
    virtual bool AcceptsPrefix(FuzzyWord /*prefix*/) { return true; }
};

} // namespace Kestrel
