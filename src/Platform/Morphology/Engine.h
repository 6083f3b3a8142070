// Where dictionaries come from. One that is open already is shared.
#pragma once

#include "Platform/Morphology/CacheDictionary.h"
#include "Platform/Morphology/Dictionary.h"

#include <Kestrel/TextLanguage.h>

namespace Morphology {

// The language whose word list serves this one: itself, or the main variant of it. 0 when none is installed.
Languages::LanguageId GetDictionaryLanguage(Languages::LanguageId language);
inline bool HasDictionary(Languages::LanguageId language)
{
    return GetDictionaryLanguage(language) != 0;
}

enum class SupportLevel {
    None,
    Words,
    // Its dictionary also tells names from other words, which takes an alphabet with capitals.
    Names,
};

SupportLevel GetLanguageSupport(Languages::LanguageId language);
// Those with at least this support. It looks at the disk for every language, so keep the answer.
std::vector<Languages::LanguageId> GetMorphologyLanguages(SupportLevel level = SupportLevel::Words);

// The language must have a dictionary.
std::shared_ptr<const CDictionary> OpenStandardDictionary(Languages::LanguageId language);
// A list of words as CompileDictionary takes it.
std::shared_ptr<const CDictionary> OpenUserDictionary(const std::string& path);
// The same words as they are printed from right to left. Those of a language are too many to turn round here: the build
// has done it. Null where it has not.
std::shared_ptr<const CDictionary> OpenInPrintOrder(const CDictionary& dictionary);

// Fails when the setting "MorphologyEngine" names no engine.
std::unique_ptr<CCacheDictionary> CreateCacheDictionary();

// A standard or user dictionary of the host, opened.
struct CMorphologyDictionaryDescription {
    CMorphologyDictionaryDescription(const Kestrel::CDictionaryDescription& description, std::u16string_view owner);

    std::shared_ptr<const CDictionary> dictionary;
    // "Owner/Standard/English Canadian" or "Owner/User/" and the path.
    std::u16string name;
    int weight;
};

// The host's list without the standard dictionaries that are not installed. Where the setting "MorphologyEngine"
// gives the language to the new engine, its own dictionary is added as well.
std::vector<Kestrel::CDictionaryDescription>
GetDictionaryDescriptions(Languages::LanguageId language, std::vector<Kestrel::CDictionaryDescription> descriptions);

} // namespace Morphology
