// Where dictionaries come from. One that is open already is shared.
#pragma once

#include "Platform/Morphology/Dictionary.h"

#include <Kestrel/TextLanguage.h>

namespace Morphology {

// The language whose word list serves this one: itself, or the main variant of it. 0 when none is installed.
Languages::LanguageId GetDictionaryLanguage(Languages::LanguageId language);
inline bool HasDictionary(Languages::LanguageId language)
{
    return GetDictionaryLanguage(language) != 0;
}

// The language must have one.
std::shared_ptr<const CDictionary> OpenStandardDictionary(Languages::LanguageId language);
// A list of words as CompileDictionary takes it.
std::shared_ptr<const CDictionary> OpenUserDictionary(const std::string& path);

// The host's list without the standard dictionaries that are not installed. Where the setting "MorphologyEngine"
// gives the language to the new engine, its own dictionary is added as well.
std::vector<Kestrel::CDictionaryDescription>
GetDictionaryDescriptions(Languages::LanguageId language, std::vector<Kestrel::CDictionaryDescription> descriptions);

} // namespace Morphology
