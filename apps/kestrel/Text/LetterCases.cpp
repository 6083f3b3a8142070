#include "Text/TypographyRules.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cctype>
#include <span>

namespace Kestrel {
namespace {

// A letter and its marks.
std::u16string Decompose(char16_t character)
{
    UErrorCode status = U_ZERO_ERROR;
    icu::UnicodeString parts;
    const bool hasParts = icu::Normalizer2::getNFDInstance(status)->getDecomposition(character, parts);
    return U_SUCCESS(status) && hasParts ? std::u16string(parts.getBuffer(), size_t(parts.length()))
                                         : std::u16string(1, character);
}

// The height from which a letter with these marks is a capital, in heights of the small letters.
double GetLowestCapital(std::u16string_view marks)
{
    const auto dots = std::ranges::count(marks, u'\u0323'); // below the letter
    const auto horns = std::ranges::count(marks, u'\u031B');
    const bool hasMarkAbove = std::ssize(marks) > dots + horns;
    return (hasMarkAbove ? 1.68 : horns > 0 ? 1.29 : LowestCapital) + 0.32 * double(dots);
}

// As an o is, with or without marks.
bool IsAlikeInBothCases(const CTextCharacter& letter)
{
    return IsAmong(char16_t(u_tolower(Decompose(letter.character).front())), u"cosuvwxz");
}

// The library reads Vietnamese without regard to the heights of letters, and nothing else tells the case of these.
void TellVietnameseCases(CWords& words, int xHeight)
{
    for (CRecognizerTextWord& word : words) {
        if (word.Best().languageName != u"Vietnamese")
            continue;
        CCharacters& characters = CharactersOf(word);
        const auto hasSure = [&](auto isOfCase) {
            return std::ranges::any_of(characters, [&](const CTextCharacter& letter) {
                return isOfCase(letter.character) && !IsAlikeInBothCases(letter);
            });
        };
        // The height of a line without small letters may be that of its capitals.
        const bool hasCapital = hasSure(u_isupper);
        const bool hasSmallLetter = hasSure(u_islower);
        bool isFirst = true;
        for (CTextCharacter& letter : characters) {
            const std::u16string parts = Decompose(letter.character);
            const bool isTall =
                letter.rect.Height() >= GetLowestCapital(std::u16string_view(parts).substr(1)) * xHeight;
            const bool mayBeCapital = isFirst || !hasSmallLetter;
            if (IsAlikeInBothCases(letter) && isTall && mayBeCapital)
                letter.character = char16_t(u_toupper(letter.character));
            else if (IsAlikeInBothCases(letter) && (!mayBeCapital || (!isTall && !hasCapital)))
                letter.character = char16_t(u_tolower(letter.character));
            isFirst &= !u_isalpha(letter.character);
        }
    }
}

// Without a dictionary, the library takes these for small letters.
void TellUkrainianCapitals(CWords& words, int xHeight)
{
    constexpr double LowestMarkedCapital = 1.5;
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto first =
            std::ranges::find_if(characters, [](const CTextCharacter& sign) { return u_isalpha(sign.character); });
        if (first != characters.end() && IsAmong(first->character, u"їґ")
            && first->rect.Height() >= LowestMarkedCapital * xHeight)
            first->character = char16_t(u_toupper(first->character));
    }
}

} // namespace

void SettleLetterCases(CWords& words, int xHeight)
{
    TellVietnameseCases(words, xHeight);
    TellUkrainianCapitals(words, xHeight);
}

} // namespace Kestrel
