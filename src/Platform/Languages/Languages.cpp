/*
 * Answers questions about languages from one table, which is built from the embedded rows on first
 * use and then kept until the program ends. Ids and language records lie in two parallel vectors,
 * so a position found in one is used in the other. Alphabets are not in the rows: GetAlphabet
 * derives each from ICU's locale data when it is first asked for, and stores it in the table.
 */
#include "Platform/Languages/Languages.h"

#include "Platform/Languages/Unicode.h"

#include <Kestrel/Errors.h>
#include <Kestrel/Utf8.h>

#include <algorithm>
#include <unicode/ures.h>
#include <unicode/uset.h>

namespace Languages {
namespace {

constexpr std::string_view Rows =
#include "Tables/Languages.inc"
    ;

// Marks a row without a locale. GetLocaleCode turns it into an empty string, and BuildAlphabet
// returns an empty alphabet for it.
constexpr std::string_view NoLocale = "-";
constexpr LanguageId AmericanEnglish = 0x0409;

struct Language {
    std::string_view name;
    std::string_view locale;
    std::string_view extraLetters;
    std::optional<Vsk::CUnicodeSet> alphabet;
};

// Both vectors must grow together, one entry each per row. Keeping the ids apart lets GetValidIds
// hand them out as a span.
struct LanguageTable {
    std::vector<LanguageId> ids;
    std::vector<Language> languages;

    LanguageTable()
    {
        for (CTableReader reader(Rows); reader.NextRow();) {
            const auto& cells = reader.Cells();
            // The second cell is hexadecimal, so "0409" becomes 0x0409. The fourth, with the extra
            // letters, may be absent.
            ids.push_back(static_cast<LanguageId>(ParseNumber(cells.at(1), 16)));
            languages.push_back({ cells[0], cells.at(2), cells.size() > 3 ? cells[3] : "", std::nullopt });
        }
    }
};

LanguageTable& Table()
{
    static LanguageTable table;
    return table;
}

Language& Get(LanguageId language)
{
    const auto found = std::ranges::find(Table().ids, language);
    // An unlisted id is an internal error here, so ids from outside should go through IsValidId
    // first.
    VSK_ASSERT(found != Table().ids.end());
    return Table().languages[found - Table().ids.begin()];
}

// The small letters that the locale's own words use. Digraphs count as their letters.
std::u16string ReadExemplarLetters(std::string_view locale)
{
    UErrorCode status = U_ZERO_ERROR;
    // ICU needs a terminated string, which a view does not promise, hence the temporary copy.
    const icu::LocalUResourceBundlePointer bundle(ures_open(nullptr, std::string(locale).c_str(), &status));
    int32_t length = 0;
    const UChar* const pattern = ures_getStringByKey(bundle.getAlias(), "ExemplarCharacters", &length, &status);
    const icu::LocalUSetPointer set(uset_openPattern(pattern, length, &status));
    VSK_ASSERT(U_SUCCESS(status));

    std::u16string letters;
    for (int32_t item = 0; item < uset_getItemCount(set.getAlias()); ++item) {
        UChar32 first = 0;
        UChar32 last = -1;
        char16_t digraph[8];
        // An item is either a range or a string. For a range the call returns 0, so nothing is
        // appended and the loop below adds its letters. For a string such as "ch" it returns 2,
        // both letters are appended, and last stays -1, so the loop does not run.
        letters.append(digraph, uset_getItem(set.getAlias(), item, &first, &last, digraph, 8, &status));
        for (UChar32 letter = first; letter <= std::min(last, 0xFFFF); ++letter)
            letters += static_cast<char16_t>(letter);
    }
    return letters;
}

Vsk::CUnicodeSet BuildAlphabet(LanguageId id, const Language& language)
{
    if (language.locale == NoLocale)
        return {};
    Vsk::CUnicodeSet alphabet;
    for (const char16_t letter : ReadExemplarLetters(language.locale) + Vsk::FromUtf8(language.extraLetters)) {
        // Taking strings apart can leave an accent such as U+0301 standing alone, which is not a
        // letter and must not enter the alphabet.
        const bool isCombiningAccent = letter >= u'\u0300' && letter <= u'\u036F';
        const bool isModifier = letter >= u'\u02B0' && letter <= u'\u02FF';
        if (isCombiningAccent || isModifier || letter == u'·')
            continue;
        alphabet.Add(letter);
        alphabet.Add(Unicode::ConvertToUpperCase(letter, id, Unicode::SymbolPosition::Inner));
    }
    return alphabet;
}

} // namespace

bool IsValidId(LanguageId language)
{
    return std::ranges::find(Table().ids, language) != Table().ids.end();
}

bool IsValidName(std::string_view name)
{
    return GetId(name) != InvalidId;
}

bool IsValidName(std::u16string_view name)
{
    return GetId(name) != InvalidId;
}

LanguageId GetId(std::string_view name)
{
    const auto& languages = Table().languages;
    // The name must match exactly, including case, unlike in FindByNameOrCode.
    const auto found = std::ranges::find(languages, name, &Language::name);
    return found == languages.end() ? InvalidId : Table().ids[found - languages.begin()];
}

LanguageId GetId(std::u16string_view name)
{
    return GetId(Vsk::ToUtf8(name));
}

std::span<const LanguageId> GetValidIds()
{
    return Table().ids;
}

std::string_view GetName(LanguageId language)
{
    return Get(language).name;
}

std::u16string GetNameW(LanguageId language)
{
    return Vsk::FromUtf8(GetName(language));
}

std::u16string GetDisplayName(LanguageId language)
{
    std::u16string displayName;
    for (const char letter : GetName(language)) {
        // A space goes in where a small letter is followed by a capital, or by another character
        // up to 'Z' such as a digit. In "EnglishUnitedKingdom" that happens at U and K. A run of
        // capitals stays together.
        if (letter <= 'Z' && !displayName.empty() && displayName.back() >= u'a')
            displayName += u' ';
        displayName += static_cast<char16_t>(letter);
    }
    return displayName;
}

std::string_view GetLocaleCode(LanguageId language)
{
    return Get(language).locale == NoLocale ? "" : Get(language).locale;
}

bool IsRightToLeft(LanguageId language)
{
    return uloc_isRightToLeft(std::string(GetLocaleCode(language)).c_str());
}

std::u16string ToPrintOrder(std::u16string_view word, bool isRightToLeft)
{
    if (!isRightToLeft)
        return std::u16string(word);
    // Reversing code units also turns surrogate pairs round: A, lead, trail becomes trail, lead,
    // A, and the loop below swaps the first two back to give lead, trail, A.
    std::u16string turned(word.rbegin(), word.rend());
    // The two halves of a character beyond the first plane keep their order.
    for (size_t i = 1; i < turned.size(); ++i)
        if (U16_IS_TRAIL(turned[i - 1]) && U16_IS_LEAD(turned[i]))
            std::swap(turned[i - 1], turned[i]);
    return turned;
}

const Vsk::CUnicodeSet& GetAlphabet(LanguageId id)
{
    Language& language = Get(id);
    // Built once per language. An empty alphabet counts as built too. The reference returned stays
    // valid because the table does not grow after its construction.
    if (!language.alphabet)
        language.alphabet = BuildAlphabet(id, language);
    return *language.alphabet;
}

LanguageId GetUserDefaultLanguage()
{
    return AmericanEnglish;
}

LanguageId GetSystemDefaultLanguage()
{
    return AmericanEnglish;
}

} // namespace Languages
