#include "Text/TypographyRules.h"

#include <algorithm>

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

// In codes such as "352-O0863" and "I:12", which make better numbers than words. In a number a broken 1 may look like
// an I, so only a plain stick among broad ones is one, or what stands alone before a colon.
void TellCodes(CWords& words, const CLookAlikes& page)
{
    const auto isTrueLetter = [](const CTextCharacter& sign) {
        return IsLetter(sign) && !IsAmong(sign.character, u"OIl");
    };
    const auto isMark = [](const CTextCharacter& sign) { return IsAmong(sign.character, u".,"); };
    const auto widthOfFigure = [](const CTextCharacter& sign) {
        return IsDigit(sign) && sign.character != u'0' ? sign.rect.Width() : 0;
    };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        if (word.Best().flags.Has(TextWordFlag::InDictionary) || std::ranges::none_of(characters, IsDigit))
            continue;
        const bool isNumber = std::ranges::none_of(characters, isTrueLetter);
        const int figureWidth = std::ranges::max(characters | std::views::transform(widthOfFigure));
        const bool isWord = std::ranges::count_if(characters, IsSmallLetter) > 2;
        const bool isAmount = isNumber && std::any_of(characters.begin(), std::prev(characters.end()), isMark);
        const bool hasPart = characters.size() > 1 && characters[1].character == u':';
        for (CTextCharacter& sign : characters) {
            const bool mayBeLetter = !isNumber || page.IsPlainStick(sign) || (hasPart && &sign == &characters.front());
            if (IsAmong(sign.character, u"0O") && !isAmount && (!isNumber || 5 * sign.rect.Width() > 6 * figureWidth))
                sign.character = page.TellRing(sign).value_or(sign.character);
            else if (sign.character == u'I' || (sign.character == u'l' && !isWord)
                     || (sign.character == u'1' && mayBeLetter))
                if (const std::optional<char16_t> look = page.TellStick(sign);
                    look && (look != u'|' || sign.character == u'1'))
                    sign.character = look == u'|' ? u'I' : *look;
        }
    }
}

} // namespace

void TellFigures(CWords& words, int xHeight, const CLookAlikes& page)
{
    TellZeros(words);
    TellOldStyleFigures(words);
    TellHexadecimals(words);
    TellThousands(words);
    TellLoneFigures(words, xHeight);
    TellCodes(words, page);
}

} // namespace Kestrel
