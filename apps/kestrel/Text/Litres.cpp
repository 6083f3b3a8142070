#include "Text/TypographyRules.h"

#include <algorithm>
#include <string_view>

namespace Kestrel {
namespace {

// A stick, which may be a letter or a 1, behind a number and with room for a space between them.
struct CStick {
    std::u16string number; // up to the stick, which may be in the same word
    CWords::const_iterator numberWord;
    char16_t read; // what the library took the stick for
    bool isApart;  // it found a space between them
    bool endsPhrase;
};

std::optional<CStick> FindStick(const CWords& words, CWords::const_iterator word, size_t index, int xHeight)
{
    constexpr double WidestGap = 1.5; // in heights of the small letters
    const CCharacters& characters = word->Best().characters;
    if (!IsAmong(characters[index].character, u"1Il|!") || (index == 0 && word == words.begin()))
        return std::nullopt;
    const auto numberWord = index > 0 ? word : std::prev(word);
    const std::u16string number = numberWord->Best().Text().substr(0, index > 0 ? index : std::u16string::npos);
    const int gap = GapBetween(numberWord->Best().characters[number.size() - 1], characters[index]);
    const bool endsWord = index + 1 == characters.size() || !u_isalnum(characters[index + 1].character);
    const bool isApart = index == 0 && !numberWord->Best().flags.Has(TextWordFlag::Continued);
    if (!endsWord || !(IsFigure(number.back()) || IsAmong(number.back(), u"¼½¾"))
        || (!isApart && gap < NarrowestSpace * xHeight) || gap > WidestGap * xHeight)
        return std::nullopt;
    return CStick{ number, numberWord, characters[index].character, isApart, index + 1 < characters.size() };
}

// As in "½ l milk" and "0,75 l, please", unlike the "I" of an Italian clause "2.1 I".
bool IsLitreOfFraction(const CStick& stick)
{
    const std::u16string_view number = stick.number;
    const size_t mark = number.find_last_not_of(u"0123456789");
    if (stick.read == u'1' || mark == number.npos)
        return false;
    const size_t decimals = number.size() - 1 - mark;
    const bool mayBeClause = number[mark] == u'.' && !stick.endsPhrase && !number.starts_with(u"0.");
    return decimals == 0 || (mark > 0 && decimals <= 2 && IsAmong(number[mark], u",./") && !mayBeClause);
}

// "Art. 12 I" and "§ 823 I" have a numeral.
bool IsClause(std::u16string_view wordBefore)
{
    return wordBefore.ends_with(u'.') || wordBefore.ends_with(u'§');
}

// As in "Paint 10 l   4.99".
bool IsLitreOfCell(const CWords& words, const CStick& stick, CWords::const_iterator next, bool hasLitres)
{
    // In many faces, two ones have as much white between them as there is in a space.
    if (stick.read == u'1' && stick.number.back() == u'1')
        return false;
    if (stick.numberWord == words.begin())
        return stick.read != u'1' || !stick.isApart;
    const std::u16string before = std::prev(stick.numberWord)->Best().Text();
    return !IsClause(before) && std::ranges::any_of(before, u_isalpha) && (next != words.end() || hasLitres);
}

// A page that has litres for certain may have more. Elsewhere "at 17 I went" has the pronoun, and "1861 I Mille" an
// article.
bool IsLitreOfSentence(const CWords& words, const CStick& stick, const CRecognizerTextWord& next, bool hasLitres)
{
    const std::u16string& language = next.Best().languageName;
    const bool mayBeWord = language == u"English" || language == u"Italian";
    return stick.read != u'1' && next.Best().flags.Has(TextWordFlag::InDictionary)
           && (!mayBeWord || (hasLitres && stick.number.size() < 4))
           && (stick.numberWord == words.begin() || !IsClause(std::prev(stick.numberWord)->Best().Text()));
}

} // namespace

bool HasLitres(std::span<CPageBlock> blocks)
{
    for (CRecognizerTextLine& line : LinesOf(blocks)) {
        const int xHeight = std::max(GetXHeight(line), 1);
        for (auto word = line.words.begin(); word != line.words.end(); ++word)
            if (const auto stick = FindStick(line.words, word, 0, xHeight); stick && IsLitreOfFraction(*stick))
                return true;
    }
    return false;
}

void TellLitres(CRecognizerTextLine& line, int xHeight, const CLookAlikes& looks, bool hasLitres)
{
    CWords& words = line.words;
    // In Hebrew, Arabic and Thai the litre is another word, and a line may begin with the price.
    if (std::ranges::any_of(ListCharacters(line), [](const CTextCharacter* sign) {
            return sign->character >= u'\u0590' && sign->character < u'\u0E80';
        }))
        return;
    for (auto word = words.begin(); word != words.end(); ++word)
        for (size_t index = 0; index < CharactersOf(*word).size(); ++index) {
            const std::optional<CStick> stick = FindStick(words, word, index, xHeight);
            const char16_t look = stick ? looks.TellStick(CharactersOf(*word)[index]).value_or(0) : u'1';
            if (look == u'1')
                continue;
            const auto next = std::next(word);
            const bool endsCell = GetGapBefore(words, next, xHeight) >= 2 * xHeight;
            const bool isLitre = look == u'l' || (look == u'|' && stick->read == u'1') || IsLitreOfFraction(*stick)
                                 || (endsCell ? IsLitreOfCell(words, *stick, next, hasLitres)
                                              : look != u'I' && IsLitreOfSentence(words, *stick, *next, hasLitres));
            if (!isLitre && look != u'I')
                continue;
            SetSpaceAfter(index > 0 ? *PartWord(words, word, index) : *std::prev(word), true);
            CharactersOf(*word).front().character = isLitre ? u'l' : u'I';
            index = 0;
        }
}

} // namespace Kestrel
