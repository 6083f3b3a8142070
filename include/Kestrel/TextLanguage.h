// What a host says about the text it wants read: the languages it may be written in, their letters, punctuation and
// dictionaries. These are plain values; the recognizer keeps its own copy.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Kestrel {

class IExternalDictionary;

enum class DictionaryType { Standard = 1, User = 2, RegularExpression = 3, External = 4 };

// One source of known words.
struct CDictionaryDescription {
    DictionaryType type = DictionaryType::Standard;
    // How far a word of this dictionary is trusted, in percent.
    int weight = 100;
    // Standard: whose word list to use.
    std::uint16_t languageId = 0;
    // User: a UTF-8 file with one word on each line.
    std::string path;
    // RegularExpression: the words that belong to the dictionary.
    std::u16string pattern;
    // External: a dictionary that the host implements.
    std::shared_ptr<IExternalDictionary> external;

    static CDictionaryDescription Standard(std::uint16_t languageId);
    static CDictionaryDescription User(std::string path);
    static CDictionaryDescription RegularExpression(std::u16string pattern);

    bool operator==(const CDictionaryDescription&) const = default;
};

// One language that words may be written in. Every string below is a set of characters.
struct CRecognitionLanguage {
    std::u16string name;
    std::uint16_t id = 0;

    std::u16string letters;
    std::u16string leadingPunctuation;
    std::u16string trailingPunctuation;
    // Characters that may stand inside a word and that dictionaries and trigrams pass over.
    std::u16string ignorableLetters;
    std::u16string subscriptLetters;
    std::u16string superscriptLetters;

    std::vector<CDictionaryDescription> dictionaries;

    // Prose, with its numbers, abbreviations, addresses and habits of punctuation; false for codes and form fields.
    // The letters must then hold the digits too.
    bool isNatural = true;
    // A word that no dictionary holds is not a word of this language.
    bool dictionaryWordsOnly = false;
    bool isRightToLeft = false;
    // The regular expressions describe formulas, whose letters may be raised or lowered.
    bool isFormula = false;

    // A predefined language such as "English" with its alphabet, punctuation and standard dictionary.
    // Throws std::invalid_argument for an unknown name.
    static CRecognitionLanguage FromName(std::string_view name);
    // A language whose only words are those of `letters` that match `pattern`.
    static CRecognitionLanguage FromPattern(std::u16string letters, std::u16string pattern);

    bool operator==(const CRecognitionLanguage&) const = default;
};

// All the languages of a text, and what holds across them.
struct CTextLanguage {
    std::vector<CRecognitionLanguage> languages;

    // Signs that may stand alone between words.
    std::u16string interwordPunctuation;
    // Never part of the result, whatever the languages allow.
    std::u16string prohibitedLetters;
    // Allowed around the words of every language.
    std::u16string extraLeadingPunctuation;
    std::u16string extraTrailingPunctuation;

    // User dictionaries and regular expressions of words that must not come out.
    std::vector<CDictionaryDescription> prohibitedDictionaries;

    bool isRightToLeft = false;
    // Look only for the shapes of the listed letters, not for their unaccented bases and look-alikes.
    bool isAlphabetExact = false;
    // The kind of block (1 to 4) assumed where no block is given; 0 means ordinary text.
    int blockKind = 0;

    // Ordinary text in predefined languages, named with commas or blanks between them: "English,German".
    // Throws std::invalid_argument for an unknown name or an empty list.
    static CTextLanguage FromNames(std::string_view names);

    bool operator==(const CTextLanguage&) const = default;
};

} // namespace Kestrel
