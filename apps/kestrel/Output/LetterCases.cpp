#include "Output/LetterCases.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cctype>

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
    constexpr char16_t Horn = u'\u031B';
    constexpr char16_t DotBelow = u'\u0323';
    const auto dots = std::ranges::count(marks, DotBelow);
    const auto horns = std::ranges::count(marks, Horn);
    const bool hasMarkAbove = std::ssize(marks) > dots + horns;
    return (hasMarkAbove ? 1.68 : horns > 0 ? 1.29 : LowestCapital) + 0.32 * double(dots);
}

// The library reads Vietnamese without regard to the heights of letters, and nothing else tells the case of these.
void TellVietnameseCases(CWords& words, int xHeight)
{
    constexpr std::u16string_view AlikeInBothCases = u"cosuvwxz";
    for (CRecognizerTextWord& word : words) {
        if (word.Best().languageName != u"Vietnamese")
            continue;
        CCharacters& characters = CharactersOf(word);
        const auto isAlike = [&](const CTextCharacter& letter) {
            return IsAmong(char16_t(u_tolower(Decompose(letter.character).front())), AlikeInBothCases);
        };
        // The height of a line without small letters may be that of its capitals.
        const bool hasSureCapital = std::ranges::any_of(characters, [&](const CTextCharacter& letter) {
            return IsLetter(letter) && std::isupper(letter.character) && !isAlike(letter);
        });
        bool followsSmallLetter = false;
        for (CTextCharacter& letter : characters) {
            const std::u16string parts = Decompose(letter.character);
            const bool isTall =
                letter.rect.Height() >= GetLowestCapital(std::u16string_view(parts).substr(1)) * xHeight;
            if (isAlike(letter) && isTall && !followsSmallLetter)
                letter.character = char16_t(u_toupper(letter.character));
            else if (isAlike(letter) && !isTall && !hasSureCapital)
                letter.character = char16_t(u_tolower(letter.character));
            followsSmallLetter = u_islower(letter.character);
        }
    }
}

// Without a dictionary, the library takes these for small letters.
void TellUkrainianCapitals(CWords& words, int xHeight)
{
    constexpr struct {
        char16_t letter;
        char16_t capital;
        double lowestCapital;
    } Rows[] = { { u'ї', u'Ї', 1.5 }, { u'ґ', u'Ґ', 1.45 } };
    for (CRecognizerTextWord& word : words) {
        CTextCharacter& first = CharactersOf(word).front();
        for (const auto& row : Rows)
            if (first.character == row.letter && first.rect.Height() >= row.lowestCapital * xHeight)
                first.character = row.capital;
    }
}

} // namespace

void SettleLetterCases(CWords& words, int xHeight)
{
    TellVietnameseCases(words, xHeight);
    TellUkrainianCapitals(words, xHeight);
}

} // namespace Kestrel
