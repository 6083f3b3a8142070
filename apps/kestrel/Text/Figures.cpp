#include "Text/TypographyRules.h"

#include <algorithm>
#include <map>
#include <set>

namespace Kestrel {
namespace {

// An O in a number is a zero, as in "7.4O" or "O.OO", unless it is broader than the figures beside it, as that of "O2"
// and "H2O" is. That of Thai is a ring as well, but a number has figures of one kind.
void TellZeros(CWords& words)
{
    const auto isMark = [](const CTextCharacter& sign) { return IsAmong(sign.character, u".,"); };
    const auto isRound = [](const CTextCharacter& sign) { return IsAmong(sign.character, u"OО๐"); };
    const auto isOfNumber = [&](const CTextCharacter& sign) { return IsDigit(sign) || isMark(sign) || isRound(sign); };
    const auto isOther = [&](const CTextCharacter& sign) {
        return u_isdigit(sign.character) ? !IsDigit(sign) : IsEuropeanLetter(sign) && !isRound(sign);
    };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const bool hasOthers = std::ranges::any_of(characters, isOther);
        for (auto first = std::ranges::find_if(characters, isOfNumber); first != characters.end();) {
            const auto last = std::find_if_not(first, characters.end(), isOfNumber);
            const bool isAmount = std::any_of(first, last, isMark) && std::count_if(first, last, isRound) > 1;
            int figureWidth = 0;
            for (auto sign = first; sign != last; ++sign)
                figureWidth = std::max(figureWidth, IsDigit(*sign) ? sign->rect.Width() : 0);
            for (auto sign = first; sign != last; ++sign)
                if (isRound(*sign)
                    && (figureWidth > 0 ? sign->character == u'๐' || 5 * sign->rect.Width() < 6 * figureWidth
                                        : isAmount && !hasOthers))
                    sign->character = u'0';
            first = std::find_if(last, characters.end(), isOfNumber);
        }
    }
}

// The 1 and 0 of old-style figures pass for an i and an o in "27/10" and "NT$510".
void TellOldStyleFigures(CWords& words)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto isCurrency = [](const CTextCharacter& sign) {
            return u_charType(sign.character) == U_CURRENCY_SYMBOL;
        };
        const auto currency = std::ranges::find_if(characters, isCurrency);
        const std::span number(currency == characters.end() ? characters.begin() : currency, characters.end());
        const auto has = [&](char16_t sign) {
            return std::ranges::count(number, sign, &CTextCharacter::character) > 0;
        };
        const auto isOther = [](const CTextCharacter& sign) {
            return u_isalpha(sign.character) && !IsAmong(sign.character, u"io");
        };
        if ((currency != characters.end() || has(u'/')) && has(u'o') && std::ranges::any_of(number, IsDigit)
            && std::ranges::none_of(number, isOther))
            for (CTextCharacter& sign : number)
                sign.character = ToFigure(sign.character);
    }
}

// A letter that is slimmer than an O.
bool IsNought(const CTextCharacter& sign)
{
    return IsAmong(sign.character, u"OОoо") && 5 * sign.rect.Width() < 4 * sign.rect.Height();
}

// The noughts of program code such as "0x00FF".
void TellHexadecimals(CWords& words)
{
    const auto isDigit = [](const CTextCharacter& sign) { return IsNought(sign) || std::isxdigit(sign.character); };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto first = std::ranges::find_if(characters, IsAlphanumeric);
        const auto end = std::find_if_not(first, characters.end(), IsAlphanumeric);
        if (end - first > 3 && IsNought(*first) && first[1].character == u'x' && std::all_of(first + 2, end, isDigit))
            for (CTextCharacter& sign : std::ranges::subrange(first, end))
                sign.character = IsNought(sign) ? u'0' : sign.character;
    }
}

// The noughts of "1 000" pass for the Russian ООО, but for those of narrow faces, which have the name of a company
// behind them, as in "ООО «Мир»".
void TellThousands(CWords& words)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const auto next = std::next(word);
        const bool isCompany = next != words.end() && IsAmong(CharactersOf(*next).front().character, u"«„“\"");
        if (word != words.begin() && IsDigit(CharactersOf(*std::prev(word)).back()) && !isCompany
            && characters.size() >= 3 && std::all_of(characters.begin(), characters.begin() + 3, IsNought)
            && std::none_of(characters.begin() + 3, characters.end(), IsEuropeanLetter))
            for (size_t index = 0; index < 3; ++index)
                characters[index].character = u'0';
    }
}

// Alone, an old-style 1 passes for the numeral I, and the O of "O King" for a zero. The one is as low as the small
// letters, and the other rounder than any digit.
void TellLoneFigures(CWords& words, int xHeight)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const auto next = std::next(word);
        if (next == words.end() || !next->Best().flags.Has(TextWordFlag::InDictionary)
            || std::ranges::count_if(characters, IsAlphanumeric) != 1)
            continue;
        CTextCharacter& sign = *std::ranges::find_if(characters, IsAlphanumeric);
        const bool isTall = sign.rect.Height() >= LowestCapital * xHeight;
        if (sign.character == u'I' && !isTall && next->Best().Rect().Height() >= LowestCapital * sign.rect.Height())
            sign.character = u'1';
        else if (sign.character == u'0' && isTall && 5 * sign.rect.Width() >= 4 * sign.rect.Height())
            sign.character = u'O';
    }
}

} // namespace

// Only a 1 has another figure right behind it, unlike an l or an I.
std::optional<int> FindShapeOfOnes(std::span<CPageBlock> blocks)
{
    constexpr int EnoughOnes = 3;
    std::map<int, int> ones; // how many have each shape
    int count = 0;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (CRecognizerTextWord& word : line.words) {
            const CCharacters& characters = CharactersOf(word);
            for (size_t index = 0; index + 1 < characters.size(); ++index)
                if (characters[index].character == u'1' && IsDigit(characters[index + 1])) {
                    ++ones[characters[index].grapheme];
                    ++count;
                }
        }
    const auto usual = std::ranges::max_element(ones, {}, &std::pair<const int, int>::second);
    return count < EnoughOnes || 5 * usual->second < 4 * count ? std::nullopt : std::optional(usual->first);
}

// A serif I before a colon, as in "I:12", makes a better number than a word. In old books the 1 does have that shape,
// so it is left alone unless the page's other ones look different.
void TellLeadingLetters(std::span<CPageBlock> blocks)
{
    std::set<int> letters;
    std::vector<CTextCharacter*> doubtful;
    for (CRecognizerTextLine& line : LinesOf(blocks))
        for (CRecognizerTextWord& word : line.words) {
            CCharacters& characters = CharactersOf(word);
            for (size_t index = 0; index < characters.size(); ++index) {
                CTextCharacter& sign = characters[index];
                if (sign.character == u'I')
                    letters.insert(sign.grapheme);
                else if (sign.character == u'1' && index == 0 && characters.size() > 2
                         && characters[1].character == u':')
                    doubtful.push_back(&sign);
            }
        }
    const std::optional<int> one = FindShapeOfOnes(blocks);
    for (CTextCharacter* sign : doubtful)
        if (one && sign->grapheme != one && letters.contains(sign->grapheme))
            sign->character = u'I';
}

void TellFigures(CWords& words, int xHeight)
{
    TellZeros(words);
    TellOldStyleFigures(words);
    TellHexadecimals(words);
    TellThousands(words);
    TellLoneFigures(words, xHeight);
}

} // namespace Kestrel
