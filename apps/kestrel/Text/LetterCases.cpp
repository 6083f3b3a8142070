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

struct CMarkCounts {
    int dots = 0; // below the letter
    int horns = 0;
    int above = 0;

    explicit CMarkCounts(std::u16string_view marks)
        : dots(int(std::ranges::count(marks, u'\u0323'))),
          horns(int(std::ranges::count(marks, u'\u031B'))),
          above(int(marks.size()) - dots - horns)
    {
    }
};

// The height from which a letter with these marks is a capital, in heights of the small letters.
double GetLowestCapital(std::u16string_view marks)
{
    const CMarkCounts counts(marks);
    return (counts.above > 0 ? 1.68 : counts.horns > 0 ? 1.29 : LowestCapital) + 0.32 * counts.dots;
}

// As an o is, with or without marks.
bool IsAlikeInBothCases(const CTextCharacter& letter)
{
    return IsAmong(char16_t(u_tolower(Decompose(letter.character).front())), u"cosuvwxz");
}

// In words such as "Hồ" and "Đồng". Faces differ less in the height of marked capitals above others than in that above
// small letters.
void TellCasesBesideCapital(CCharacters& characters)
{
    const CTextCharacter& capital = characters.front();
    const auto isSure = [](const CTextCharacter& letter) {
        return u_isalpha(letter.character) && !IsAlikeInBothCases(letter);
    };
    const std::span others = std::span(characters).subspan(1);
    if (!isSure(capital) || !u_isupper(capital.character) || Decompose(capital.character).size() > 1
        || std::ranges::any_of(others, [&](auto& letter) { return isSure(letter) && u_isupper(letter.character); }))
        return;
    const bool hasSmallLetter = std::ranges::any_of(others, isSure);
    for (CTextCharacter& letter : others) {
        const std::u16string parts = Decompose(letter.character);
        if (!IsAlikeInBothCases(letter) || parts.size() == 1)
            continue;
        const CMarkCounts marks(std::u16string_view(parts).substr(1));
        const double lowestCapital = (marks.above > 1 ? 1.3 : marks.above > 0 ? 1.2 : 0.98) + 0.25 * marks.dots;
        const bool isCapital = !hasSmallLetter && letter.rect.Height() >= lowestCapital * capital.rect.Height();
        letter.character = char16_t(isCapital ? u_toupper(letter.character) : u_tolower(letter.character));
    }
}

// The library reads Vietnamese without regard to the heights of letters, and nothing else tells the case of these.
void TellVietnameseCases(CWords& words, int xHeight)
{
    for (CRecognizerTextWord& word : words) {
        if (word.Best().languageName != u"Vietnamese")
            continue;
        CCharacters& characters = CharactersOf(word);
        // The height of a line without small letters may be that of its capitals.
        const bool hasSureCapital = std::ranges::any_of(characters, [&](const CTextCharacter& letter) {
            return IsLetter(letter) && std::isupper(letter.character) && !IsAlikeInBothCases(letter);
        });
        bool followsSmallLetter = false;
        for (CTextCharacter& letter : characters) {
            const std::u16string parts = Decompose(letter.character);
            const bool isTall =
                letter.rect.Height() >= GetLowestCapital(std::u16string_view(parts).substr(1)) * xHeight;
            if (IsAlikeInBothCases(letter) && isTall && !followsSmallLetter)
                letter.character = char16_t(u_toupper(letter.character));
            else if (IsAlikeInBothCases(letter) && !isTall && !hasSureCapital)
                letter.character = char16_t(u_tolower(letter.character));
            followsSmallLetter = u_islower(letter.character);
        }
        TellCasesBesideCapital(characters);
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
        CCharacters& characters = CharactersOf(word);
        const auto first =
            std::ranges::find_if(characters, [](const CTextCharacter& sign) { return u_isalpha(sign.character); });
        for (const auto& row : Rows)
            if (first != characters.end() && first->character == row.letter
                && first->rect.Height() >= row.lowestCapital * xHeight)
                first->character = row.capital;
    }
}

} // namespace

void SettleLetterCases(CWords& words, int xHeight)
{
    TellVietnameseCases(words, xHeight);
    TellUkrainianCapitals(words, xHeight);
}

} // namespace Kestrel
