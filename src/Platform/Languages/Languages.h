// The languages that Kestrel knows: their ids, names and alphabets. The list is data/tables/Languages.txt.
#pragma once

#include <Kestrel/UnicodeSet.h>

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace Languages {

// The low ten bits are the primary language, the rest tells its regional variants apart.
using LanguageId = std::uint16_t;

inline constexpr LanguageId InvalidId = 0xFFFF;

bool IsValidId(LanguageId language);
bool IsValidName(std::string_view name);
bool IsValidName(std::u16string_view name);

// InvalidId for a name that no language has.
LanguageId GetId(std::string_view name);
LanguageId GetId(std::u16string_view name);

std::span<const LanguageId> GetValidIds();

// The value that all variants of one language share.
constexpr LanguageId GetPrimaryLanguage(LanguageId language)
{
    constexpr LanguageId PrimaryBits = 0x3FF;
    return language & PrimaryBits;
}

// "EnglishUnitedKingdom"
std::string_view GetName(LanguageId language);
std::u16string GetNameW(LanguageId language);
// "English United Kingdom"
std::u16string GetDisplayName(LanguageId language);
// "en_GB"
std::string_view GetLocaleCode(LanguageId language);

bool IsRightToLeft(LanguageId language);
// Readings hold their letters from left to right, as they are printed. This turns a right-to-left word round.
std::u16string ToPrintOrder(std::u16string_view word, bool isRightToLeft);

// The letters of the language in both cases, without digits or punctuation.
const Vsk::CUnicodeSet& GetAlphabet(LanguageId language);

// Both are American English whatever the environment says, so that a page reads the same on every machine.
LanguageId GetUserDefaultLanguage();
LanguageId GetSystemDefaultLanguage();

} // namespace Languages
