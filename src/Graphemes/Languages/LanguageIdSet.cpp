/*
 * Keeps a set of languages as a sorted vector without duplicates and defines the language groups
 * that other code asks about. Text lists are parsed name by name, and each name, group or "@ALL"
 * ends up in Add, which maintains the order that the binary search in Has relies on. The group
 * functions return sets made by the _languages literal, which parses its text on first use and
 * then hands out the same set each time.
 */
#include "Graphemes/Languages/LanguageIdSet.h"

#include "Platform/Vsk/Strings.h"

#include <Kestrel/Errors.h>

namespace Kestrel {

// The list may be unsorted and may repeat a language, because Add puts each one in its place and
// ignores repeats.
CLanguageIdSet::CLanguageIdSet(std::initializer_list<LanguageId> languages)
{
    for (const LanguageId language : languages)
        Add(language);
}

CLanguageIdSet::CLanguageIdSet(std::string_view names)
{
    if (!Parse(names))
        Languages::FailOnUnknownName("list of languages", names);
}

bool CLanguageIdSet::Parse(std::string_view names)
{
    // Parsing replaces the former members rather than adding to them.
    Clear();
    for (const std::string_view name : Vsk::Split(names)) {
        const bool isGroup = name.starts_with('@');
        // The '@' is cut off before the lookup, so "@English" and "English" find the same id and
        // differ only in whether the variants are added.
        const LanguageId language = Languages::GetId(name.substr(isGroup ? 1 : 0));
        // This test has to precede the one for InvalidId: what follows the '@' in the keyword need
        // not name a language, and the list would then be refused.
        if (Languages::IsKeyword(name, "@ALL"))
            AddAll();
        else if (language == Languages::InvalidId)
            return false;
        else if (isGroup)
            AddGroup(language);
        else
            Add(language);
    }
    return true;
}

// Names come in the order of the ids, not in that of the parsed text, and a group is written out
// as its single members. Only the full set is shortened.
std::u16string CLanguageIdSet::ToString() const
{
    if (HasAll())
        return u"@ALL";
    std::u16string names;
    for (const LanguageId language : ids_)
        names += (names.empty() ? u"" : u" ") + Languages::GetNameW(language);
    return names;
}

// Looks up every valid id instead of comparing counts, since Add takes ids without checking them
// and a count could include others.
bool CLanguageIdSet::HasAll() const
{
    return std::ranges::all_of(
        Languages::GetValidIds(), [this](LanguageId language) { return Has(language); });
}

bool CLanguageIdSet::Intersects(const CLanguageIdSet& other) const
{
    return std::ranges::any_of(
        ids_, [&](LanguageId language) { return other.Has(language); });
}

// The search finds the first member not less than the new one, so adding 5 to 3 and 7 inserts it
// before 7. Has must see a sorted vector, hence no other way of inserting.
void CLanguageIdSet::Add(LanguageId language)
{
    if (!Has(language))
        ids_.insert(std::ranges::lower_bound(ids_, language), language);
}

// Both sides are reduced to their primary language, so any variant names the whole group, not just
// the main one.
void CLanguageIdSet::AddGroup(LanguageId language)
{
    VSK_ASSERT(Languages::IsValidId(language));
    for (const LanguageId variant : Languages::GetValidIds())
        if (Languages::GetPrimaryLanguage(variant) == Languages::GetPrimaryLanguage(language))
            Add(variant);
}

void CLanguageIdSet::AddAll()
{
    for (const LanguageId language : Languages::GetValidIds())
        Add(language);
}

void CLanguageIdSet::Remove(LanguageId language)
{
    VSK_ASSERT(std::erase(ids_, language) == 1);
}

CLanguageIdSet& CLanguageIdSet::operator|=(const CLanguageIdSet& other)
{
    // A set can be joined with itself: each member is already present, so Add inserts nothing and
    // the iterators of the loop stay valid.
    for (const LanguageId language : other)
        Add(language);
    return *this;
}

LanguageId GetLanguageByName(std::string_view name)
{
    const LanguageId language = Languages::GetId(name);
    if (language == Languages::InvalidId)
        Languages::FailOnUnknownName("language", name);
    return language;
}

const CLanguageIdSet& EnglishLanguages()
{
    return "@English"_languages;
}

const CLanguageIdSet& ElisionLanguages()
{
    return "@French @Italian @Catalan"_languages;
}

const CLanguageIdSet& ThaiLanguages()
{
    return "@Thai"_languages;
}

const CLanguageIdSet& ArabicLanguages()
{
    return "@Arabic"_languages;
}

// ThaiAndCjkLanguages repeats these names in its own literal, so a change to this list has to be
// made there as well.
const CLanguageIdSet& CjkLanguages()
{
    return "@Chinese @ChinesePRC @Japanese @Korean"_languages;
}

const CLanguageIdSet& ChineseLanguages()
{
    return "@Chinese @ChinesePRC"_languages;
}

const CLanguageIdSet& ChineseTaiwanLanguages()
{
    return "@ChineseTaiwan"_languages;
}

const CLanguageIdSet& JapaneseLanguages()
{
    return "@Japanese"_languages;
}

const CLanguageIdSet& KoreanLanguages()
{
    return "@Korean"_languages;
}

const CLanguageIdSet& VietnameseLanguages()
{
    return "@Vietnamese"_languages;
}

const CLanguageIdSet& ThaiAndCjkLanguages()
{
    return "@Thai @Chinese @ChinesePRC @Japanese @Korean"_languages;
}

// The American variant is not in the list because the fallback gives it anyway. A user whose
// language is not English, or is a variant not listed, also gets the American one. The user's
// language is asked for at each call, while the list is parsed once.
LanguageId GetDefaultEnglishLanguage()
{
    const LanguageId own = Languages::GetUserDefaultLanguage();
    const CLanguageIdSet& variants =
        "EnglishAustralian EnglishCanadian EnglishNewZealand EnglishSouthAfrica EnglishUnitedKingdom"_languages;
    return variants.Has(own) ? own : "EnglishUnitedStates"_language;
}

} // namespace Kestrel
