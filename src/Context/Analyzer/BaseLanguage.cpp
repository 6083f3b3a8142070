/*
 * Copies the host's language descriptions into structures for the analyzer, turning strings of
 * characters into sets, so that repeats and order no longer count.
 */
#include "Context/Analyzer/BaseLanguage.h"

#include "Platform/Morphology/Engine.h"

namespace Kestrel {

// The writing system is worked out from the member letters, so that member must stay declared
// before writingSystem.
CBaseLanguage::CBaseLanguage(const CRecognitionLanguage& description)
    : name(description.name),
      id(description.id),
      letters(description.letters),
      leadingPunctuation(description.leadingPunctuation),
      trailingPunctuation(description.trailingPunctuation),
      ignorableLetters(description.ignorableLetters),
      subscriptLetters(description.subscriptLetters),
      superscriptLetters(description.superscriptLetters),
      dictionaries(Morphology::GetDictionaryDescriptions(description.id, description.dictionaries)),
      isNatural(description.isNatural),
      dictionaryWordsOnly(description.dictionaryWordsOnly),
      isRightToLeft(description.isRightToLeft),
      isFormula(description.isFormula),
      writingSystem(GetWritingSystem(letters))
{
}

// The range constructor builds a CBaseLanguage from each description in place. Prohibited
// dictionaries are copied as given, without the lookup that those of a language go through.
CTextLanguages::CTextLanguages(const CTextLanguage& description)
    : languages(description.languages.begin(), description.languages.end()),
      interwordPunctuation(description.interwordPunctuation),
      prohibitedLetters(description.prohibitedLetters),
      extraLeadingPunctuation(description.extraLeadingPunctuation),
      extraTrailingPunctuation(description.extraTrailingPunctuation),
      prohibitedDictionaries(description.prohibitedDictionaries),
      isRightToLeft(description.isRightToLeft),
      isAlphabetExact(description.isAlphabetExact)
{
}

} // namespace Kestrel
