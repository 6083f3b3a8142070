/*
 * Finds dictionary files on disk, opens them and shares those that are still in use. A language is
 * first resolved to the one whose list serves it, and the support level and the choice of file
 * both follow from that answer. GetDictionaryDescriptions settles which dictionaries to use; each
 * entry can then be opened as a CMorphologyDictionaryDescription. Standard entries with no
 * installed file are dropped before that, because opening one requires the file.
 */
#include "Platform/Morphology/Engine.h"

#include "Platform/Languages/Unicode.h"
#include "Platform/Vsk/DataFolder.h"
#include "Platform/Vsk/Setup.h"

#include <Kestrel/Utf8.h>

#include <algorithm>
#include <filesystem>
#include <map>

namespace Morphology {
namespace {

using Languages::LanguageId;

// One implementation stands behind both engines. They differ only in whether a language's own dictionary is used
// without being asked for.
const Vsk::CCacheSetup<std::string> MorphologyEngine("Kestrel", "MorphologyEngine", "Auto");

// Any value but "New" and "Old", "Auto" included, leaves the choice to the language.
bool UsesNewEngine(LanguageId language)
{
    const std::string& engine = MorphologyEngine.Get();
    if (engine == "New" || engine == "Old")
        return engine == "New";
    return language == Languages::GetId("Japanese") || language == Languages::GetId("Vietnamese");
}

std::string GetDictionaryPath(LanguageId language)
{
    return Vsk::GetSharedFilesFolder("Dictionaries", "dictionaries") + '/' + std::string(Languages::GetName(language))
           + ".dic";
}

template <class Open>
std::shared_ptr<const CDictionary> Share(const std::string& path, Open open)
{
    // Weak pointers let the last holder free a dictionary, after which the next call opens it
    // again. Each caller's lambda has its own type and so its own map: a user list and a standard
    // dictionary never mix, even under one path.
    static std::map<std::string, std::weak_ptr<const CDictionary>> opened;
    std::shared_ptr<const CDictionary> dictionary = opened[path].lock();
    if (!dictionary)
        opened[path] = dictionary = open();
    return dictionary;
}

} // namespace

LanguageId GetDictionaryLanguage(LanguageId language)
{
    // The language's own file wins over that of its primary language.
    for (const LanguageId candidate : { language, Languages::GetPrimaryLanguage(language) }) {
        std::error_code ignored;
        // With the error code, a path that cannot be examined counts as not installed instead of
        // throwing.
        if (Languages::IsValidId(candidate) && std::filesystem::exists(GetDictionaryPath(candidate), ignored))
            return candidate;
    }
    return 0;
}

SupportLevel GetLanguageSupport(LanguageId language)
{
    if (!HasDictionary(language))
        return SupportLevel::None;
    const bool hasCapitals = !(Languages::GetAlphabet(language) & LettersSets::UppercaseLetters()).IsEmpty();
    return hasCapitals ? SupportLevel::Names : SupportLevel::Words;
}

std::vector<LanguageId> GetMorphologyLanguages(SupportLevel level)
{
    std::vector<LanguageId> languages;
    for (const LanguageId language : Languages::GetValidIds())
        if (level == SupportLevel::Words ? HasDictionary(language) : GetLanguageSupport(language) >= level)
            languages.push_back(language);
    return languages;
}

std::shared_ptr<const CDictionary> OpenStandardDictionary(LanguageId language)
{
    const LanguageId owner = GetDictionaryLanguage(language);
    // Without an owner the path still names the language asked for, not id 0.
    const std::string path = GetDictionaryPath(owner != 0 ? owner : language);
    return Share(path, [&] {
        auto dictionary = std::make_shared<const CDictionary>(path);
        // The file must carry the id it was found under, so a dictionary renamed to another
        // language is refused.
        Vsk::Check(dictionary->GetLanguage() == owner, Vsk::ERR_BAD_ARCHIVE, path);
        return dictionary;
    });
}

std::shared_ptr<const CDictionary> OpenUserDictionary(const std::string& path)
{
    return Share(
        path,
        [&] {
            // The mapping is needed only while the list is compiled, since the result has its own
            // bytes. Later edits to the file go unseen while the dictionary is held.
            const Vsk::CMappedFile file(path);
            const std::string_view list(reinterpret_cast<const char*>(file.Bytes().data()), file.Bytes().size());
            return std::make_shared<const CDictionary>(CompileDictionary(list, 0, path), path);
        });
}

std::shared_ptr<const CDictionary> OpenInPrintOrder(const CDictionary& dictionary)
{
    // Language 0 marks a user's list, which is turned round anew on each call and not shared.
    if (dictionary.GetLanguage() == 0)
        return std::make_shared<const CDictionary>(TurnRound(dictionary), dictionary.Path());
    // "English.dic" becomes "English.printed.dic".
    const std::string path = std::filesystem::path(dictionary.Path()).replace_extension("printed.dic").string();
    std::error_code ignored;
    if (!std::filesystem::exists(path, ignored))
        return nullptr;
    return Share(path, [&] { return std::make_shared<const CDictionary>(path); });
}

std::unique_ptr<CCacheDictionary> CreateCacheDictionary()
{
    const std::string& engine = MorphologyEngine.Get();
    // UsesNewEngine would take a misspelt value for "Auto", so it is refused here.
    Vsk::Check(engine == "Auto" || engine == "New" || engine == "Old", Vsk::ERR_BAD_SETTING_VALUE, "MorphologyEngine");
    return std::make_unique<CCacheDictionary>();
}

CMorphologyDictionaryDescription::CMorphologyDictionaryDescription(const Kestrel::CDictionaryDescription& description,
                                                                   std::u16string_view owner)
    : name(owner), weight(description.weight)
{
    VSK_ASSERT(weight >= 0);
    if (description.type == Kestrel::DictionaryType::Standard) {
        dictionary = OpenStandardDictionary(description.languageId);
        // The name keeps the language asked for, even where the list of its primary language
        // serves it.
        name += u"/Standard/" + Languages::GetDisplayName(description.languageId);
    } else {
        VSK_ASSERT(description.type == Kestrel::DictionaryType::User);
        dictionary = OpenUserDictionary(description.path);
        name += u"/User/" + Vsk::FromUtf8(description.path);
    }
}

std::vector<Kestrel::CDictionaryDescription>
GetDictionaryDescriptions(LanguageId language, std::vector<Kestrel::CDictionaryDescription> descriptions)
{
    const auto isStandard = [](const Kestrel::CDictionaryDescription& description) {
        return description.type == Kestrel::DictionaryType::Standard;
    };
    const bool isListed = std::ranges::any_of(descriptions, [&](const auto& description) {
        return isStandard(description) && description.languageId == language;
    });
    if (UsesNewEngine(language) && !isListed)
        descriptions.emplace_back().languageId = language;
    // This runs after the addition, so the added entry goes too if its language has no dictionary.
    // User dictionaries stay.
    std::erase_if(descriptions, [&](const auto& description) {
        return isStandard(description) && !HasDictionary(description.languageId);
    });
    return descriptions;
}

} // namespace Morphology
