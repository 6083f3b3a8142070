// The host's description of the languages of a text, with its strings of characters turned into sets.
#pragma once

#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Languages/WritingSystem.h"
#include <Kestrel/UnicodeSet.h>

#include <Kestrel/TextLanguage.h>

#include <string>
#include <vector>

namespace Kestrel {

// The fields mean what those of CRecognitionLanguage do.
struct CBaseLanguage {
    explicit CBaseLanguage(const CRecognitionLanguage& description);

    std::u16string name;
    LanguageId id = 0;
    Vsk::CUnicodeSet letters;
    Vsk::CUnicodeSet leadingPunctuation;
    Vsk::CUnicodeSet trailingPunctuation;
    Vsk::CUnicodeSet ignorableLetters;
    Vsk::CUnicodeSet subscriptLetters;
    Vsk::CUnicodeSet superscriptLetters;
    // Without the standard dictionaries that are not installed.
    std::vector<CDictionaryDescription> dictionaries;
    bool isNatural = true;
    bool dictionaryWordsOnly = false;
    bool isRightToLeft = false;
    bool isFormula = false;
    // The script that most of the letters belong to.
    WritingSystem writingSystem;
};

// The fields mean what those of CTextLanguage do.
struct CTextLanguages {
    explicit CTextLanguages(const CTextLanguage& description);

    std::vector<CBaseLanguage> languages;
    Vsk::CUnicodeSet interwordPunctuation;
    Vsk::CUnicodeSet prohibitedLetters;
    Vsk::CUnicodeSet extraLeadingPunctuation;
    Vsk::CUnicodeSet extraTrailingPunctuation;
    std::vector<CDictionaryDescription> prohibitedDictionaries;
    bool isRightToLeft = false;
    bool isAlphabetExact = false;
};

} // namespace Kestrel
