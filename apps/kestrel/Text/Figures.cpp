#include "Text/TypographyRules.h"

#include <algorithm>

namespace Kestrel {
namespace {

int WidestFigure(std::span<const CTextCharacter> characters, char16_t except = 0)
{
    int width = 0;
    for (const CTextCharacter& sign : characters)
        width = std::max(width, IsDigit(sign) && sign.character != except ? sign.rect.Width() : 0);
    return width;
}

// An O in a number is a zero, as in "7.4O", unless it is broader than the figures beside it, as that of "O2" and "H2O"
// is. That of Thai is a ring as well, but a number has figures of one kind.
void TellZeros(CWords& words)
{
    const auto isOfNumber = [](const CTextCharacter& sign) {
        return IsDigit(sign) || IsAmong(sign.character, u".,OО๐");
    };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (auto first = characters.begin(); first != characters.end();) {
            const auto last = std::find_if_not(first, characters.end(), isOfNumber);
            const int figureWidth = WidestFigure({ first, last });
            for (CTextCharacter& sign : std::ranges::subrange(first, last))
                if (figureWidth > 0
                    && (sign.character == u'๐'
                        || (IsAmong(sign.character, u"OО") && 5 * sign.rect.Width() < 6 * figureWidth)))
                    sign.character = u'0';
            first = std::find_if(last, characters.end(), isOfNumber);
        }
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
        const auto first = std::ranges::find_if(characters, IsAsciiAlphanumeric);
        const auto end = std::find_if_not(first, characters.end(), IsAsciiAlphanumeric);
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
            && characters.size() >= 3 && std::all_of(characters.begin(), characters.begin() + 3, IsNought))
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
            || std::ranges::count_if(characters, IsAsciiAlphanumeric) != 1)
            continue;
        CTextCharacter& sign = *std::ranges::find_if(characters, IsAsciiAlphanumeric);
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
        return IsAsciiLetter(sign) && !IsAmong(sign.character, u"OIl");
    };
    const auto isMark = [](const CTextCharacter& sign) { return IsAmong(sign.character, u".,"); };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        if (word.Best().flags.Has(TextWordFlag::InDictionary) || std::ranges::none_of(characters, IsDigit))
            continue;
        const bool isNumber = std::ranges::none_of(characters, isTrueLetter);
        const int figureWidth = WidestFigure(characters, u'0');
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
    TellHexadecimals(words);
    TellThousands(words);
    TellLoneFigures(words, xHeight);
    TellCodes(words, page);
}

} // namespace Kestrel
