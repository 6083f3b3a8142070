// What the languages of a text allow, as characters and as graphemes, and the table that leads from one to the other.
#pragma once

#include "Context/Variants/PhaseSets.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Graphemes/Translations/TranslationTable.h"
#include "Recognizers/Accents/AccentAlphabets.h"

#include <map>
#include <memory>

namespace Kestrel {

struct CAnalyzerAlphabets {
    // The union of the alphabets of all word models.
    CAlphabets characters;
    Vsk::CUnicodeSet allCharacters;
    // The digits that no letter of these alphabets resembles.
    Vsk::CUnicodeSet safeDigits;
    bool hasSubscripts = false;
    bool hasSuperscripts = false;

    CGraphemeAlphabets graphemes;
    // The graphemes that translate into the alphabets.
    CGridSet usableGraphemes;
    // With the bases of accented letters and the shapes that letters break into.
    CGridSet allGraphemes;
    CAccentAlphabets accents;
    // Graphemes that stand on the base line however they are translated.
    CGridSet baseLineGraphemes;

    // The global translation table, cut down to these alphabets.
    std::unique_ptr<CTranslationTable> translations;

    // Derives the other character sets once `characters` is filled.
    void CompleteCharacters(const CLanguageIdSet& languages);
    // Builds the translation table and every grapheme set but `graphemes`, which comes from the processors.
    void RebuildGraphemes(const CLanguageIdSet& languages, bool isAlphabetExact);
    // The graphemes needed to read a part of the alphabets.
    CGridSet GraphemesFor(const Vsk::CUnicodeSet& subset, bool isAlphabetExact) const;
    // Like `translations`, but with the characters outside the alphabets.
    std::unique_ptr<CTranslationTable> CreateRelaxedTranslations(const CLanguageIdSet& languages) const;
    // Where the character may sit, whichever grapheme really is it.
    const CGeometryList& GeometriesOf(char16_t c, bool isSmallCaps) const;

private:
    mutable std::map<std::pair<char16_t, bool>, CGeometryList> characterGeometries_;
};

} // namespace Kestrel
