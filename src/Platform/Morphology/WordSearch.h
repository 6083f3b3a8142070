// Finds the dictionary words that a fuzzy word may be: one that offers several characters at each position.
#pragma once

#include "Platform/Morphology/CacheDictionary.h"
#include "Platform/Morphology/Dictionary.h"

namespace Morphology {

// The alternatives of each position. A carry mark is passed over.
using CFuzzyWord = std::span<const std::u16string_view>;

struct CRequest {
    // The parts of a compound may come from any of them.
    std::span<const CDictionary* const> dictionaries{};
    const CCacheDictionary* cache = nullptr;
    // Characters inside a word that are passed over too.
    const Vsk::CUnicodeSet* ignorable = nullptr;
    // A search also tries every letter for a cell that could not be read; a check does not.
    bool isSearch = false;
    // "20-year"
    bool allowsNumbersInCompounds = false;
};

// What must stand next to the word for the entry to hold.
enum class MatchKind { Plain, AfterHyphen, BeforeHyphen, BeforeFullStop };

// Where two parts of a compound meet: at a hyphen or slash (length 1), or with nothing between them (length 0).
struct CJoint {
    int start = 0;
    int length = 0;

    bool operator==(const CJoint&) const = default;
};

struct CAnswer {
    // One character for each position of the fuzzy word.
    std::u16string text;
    MatchKind kind = MatchKind::Plain;
    int weight = 0;
    // Put together by the rules of the language from words that are listed; nobody may ever have written it.
    bool isIrregular = false;
    std::vector<CJoint> joints{};
    // Some entry has the capital that the word starts with, so that says nothing about the start of a sentence.
    bool isName = false;
};

// Each text comes once for each kind, with its best weight. At most a few dozen, the heaviest first.
std::vector<CAnswer> FindWords(const CRequest& request, CFuzzyWord word);

} // namespace Morphology
