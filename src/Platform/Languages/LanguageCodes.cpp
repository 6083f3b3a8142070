/*
 * Finds a language by comparing the text with every name, then every locale code, then every
 * three-letter code, so a name wins over a code. Within one kind of spelling the first language in
 * the list wins, and GetIsoCode uses this to decide which language owns a shared locale.
 */
#include "Platform/Languages/LanguageCodes.h"

#include <unicode/uloc.h>

#include <algorithm>

namespace Languages {
namespace {

bool Matches(std::string_view text, std::string_view name)
{
    const auto fold = [](char character) {
        return character == '-' ? '_' : (character >= 'A' && character <= 'Z' ? character - 'A' + 'a' : character);
    };
    // Empty text is refused because languages without a locale have an empty code, which it would
    // match.
    return !text.empty() && std::ranges::equal(text, name, {}, fold, fold);
}

template <class Spelling>
LanguageId FindBy(std::string_view text, Spelling spelling)
{
    const auto ids = GetValidIds();
    const auto found = std::ranges::find_if(ids, [&](LanguageId id) { return Matches(text, spelling(id)); });
    return found == ids.end() ? InvalidId : *found;
}

std::string_view GetThreeLetterCode(LanguageId language)
{
    const std::string code(GetIsoCode(language));
    return code.empty() ? "" : uloc_getISO3Language(code.c_str());
}

} // namespace

LanguageId FindByNameOrCode(std::string_view text)
{
    for (const auto spelling : { GetName, GetLocaleCode, GetThreeLetterCode })
        if (const LanguageId language = FindBy(text, spelling); language != InvalidId)
            return language;
    return InvalidId;
}

std::string_view GetIsoCode(LanguageId language)
{
    const std::string_view code = GetLocaleCode(language);
    // If two languages have the locale "de", the search returns the one listed first: that one
    // gets "de" and the other an empty code.
    return FindBy(code, GetLocaleCode) == language ? code : "";
}

} // namespace Languages
