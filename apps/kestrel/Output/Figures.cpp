#include "Output/Figures.h"

#include <algorithm>
#include <map>

namespace Kestrel {
namespace {

// Counts the shapes of a sign on a page.
using CShapeCounts = std::map<int, int>;

int MostFrequent(const CShapeCounts& counts)
{
    return std::ranges::max_element(
               counts, {}, [](const auto& shape) { return shape.second; })
        ->first;
}

// What has an index is no figure, as in "NO₂".
void TellIndexedLetters(CWords& words)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (size_t index = 1; index + 1 < characters.size(); ++index)
            if (characters[index].character == u'0' && IsLetter(characters[index - 1])
                && characters[index + 1].flags.Has(CharacterFlag::Subscript))
                characters[index].character = u'O';
    }
}

// In a date or a number of several parts, as in "27/10" and "734-80", small round letters are noughts. A part without
// them may be a Roman numeral.
void TellFiguresOfParts(CWords& words)
{
    const auto isSeparator = [](const CTextCharacter& sign) {
        return sign.character == u'/' || sign.character == u'-';
    };
    const auto isFigureLike = [](const CTextCharacter& sign) { return IsFigure(ToFigure(sign.character)); };
    const auto isNoughtOrDigit = [](const CTextCharacter& sign) {
        return IsDigit(sign) || ToFigure(sign.character) == u'0';
    };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto end = std::find_if_not(
                             characters.rbegin(), characters.rend(),
                             [&](const CTextCharacter& sign) { return !IsAlphanumeric(sign); })
                             .base();
        if (std::ranges::none_of(characters, IsDigit) || std::ranges::none_of(characters, isSeparator)
            || !std::all_of(characters.begin(), end,
                            [&](const CTextCharacter& sign) { return isSeparator(sign) || isFigureLike(sign); }))
            continue;
        for (auto part = characters.begin(); part != end;) {
            const auto partEnd = std::find_if(part, end, isSeparator);
            if (std::any_of(part, partEnd, isNoughtOrDigit))
                for (auto sign = part; sign != partEnd; ++sign)
                    sign->character = ToFigure(sign->character);
            part = partEnd == end ? end : std::next(partEnd);
        }
    }
}

// "[1, 2]" refers to two sources, and "return 0;" has no letter.
void TellFiguresByMarks(CWords& words)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const bool isAssigned = word != words.begin() && CharactersOf(*std::prev(word)).back().character == u'=';
        if (characters.size() == 2 && characters[0].character == u'O'
            && (characters[1].character == u';' || isAssigned))
            characters[0].character = u'0';
        const auto next = std::next(word);
        const bool isList =
            characters.size() == 3 && characters[0].character == u'[' && characters[2].character == u',';
        if (isList && next != words.end() && IsDigit(CharactersOf(*next).front()))
            characters[1].character = ToFigure(characters[1].character);
    }
}

// The noughts of "1 000" pass for the Russian ООО. They are slimmer than the letters, but for those of narrow faces,
// which have the name of a company behind them, as in "ООО «Мир»".
void TellThousands(CWords& words)
{
    const auto isNought = [](const CTextCharacter& sign) {
        return IsAmong(sign.character, u"OОoо") && 5 * sign.rect.Width() < 4 * sign.rect.Height();
    };
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const auto next = std::next(word);
        const bool isCompany = next != words.end() && IsAmong(CharactersOf(*next).front().character, u"«„“\"");
        if (word != words.begin() && IsDigit(CharactersOf(*std::prev(word)).back()) && !isCompany
            && characters.size() >= 3 && std::all_of(characters.begin(), characters.begin() + 3, isNought)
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

// The nought of old-style figures is as small as a degree sign, but that has minutes behind it, as in 52°30'.
void TellSmallNoughts(CWords& words)
{
    const auto isMinuteMark = [](const CTextCharacter& sign) { return IsAmong(sign.character, u"'\"′″’”"); };
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        if (std::ranges::any_of(characters, isMinuteMark))
            continue;
        for (size_t index = 1; index + 1 < characters.size(); ++index)
            if (characters[index].character == u'°' && IsDigit(characters[index - 1]) && IsDigit(characters[index + 1]))
                characters[index].character = u'0';
    }
}

// A capital Omicron or Cyrillic O is rounder than a zero, which passes for one amid figures or after a small letter.
// Elsewhere it may be the first word of a sentence, as in "О нём", which is no rounder in a narrow face.
void TellZeros(CWords& words)
{
    const auto isLetter = [](const CTextCharacter& sign) { return u_isalpha(sign.character) != 0; };
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        const bool followsSmallLetter =
            word != words.begin() && u_islower(CharactersOf(*std::prev(word)).back().character);
        if (std::ranges::count_if(characters, isLetter) != 1
            || !(followsSmallLetter || std::ranges::any_of(characters, IsDigit)))
            continue;
        CTextCharacter& letter = *std::ranges::find_if(characters, isLetter);
        if (IsAmong(letter.character, u"\u039F\u041E") && 4 * letter.rect.Width() < 3 * letter.rect.Height())
            letter.character = u'0';
    }
}

// The zero of Thai is a ring as well, but a number has figures of one kind. The library may take it for several words.
void TellThaiZeros(CWords& words)
{
    constexpr char16_t ThaiZero = u'๐';
    std::vector<CTextCharacter*> zeros;
    bool hasDigit = false;
    bool hasThaiDigit = false;
    for (CRecognizerTextWord& word : words) {
        for (CTextCharacter& sign : CharactersOf(word)) {
            hasDigit |= IsDigit(sign);
            hasThaiDigit |= sign.character > ThaiZero && sign.character <= u'๙';
            if (sign.character == ThaiZero)
                zeros.push_back(&sign);
        }
        if (word.Best().flags.Has(TextWordFlag::Continued))
            continue;
        if (hasDigit && !hasThaiDigit)
            for (CTextCharacter* zero : zeros)
                zero->character = u'0';
        zeros.clear();
        hasDigit = hasThaiDigit = false;
    }
}

} // namespace

// A serif I before a colon, as in "I:12", makes a better number than a word. In old books the 1 does have that shape,
// so it is left alone unless the page's other ones, those amid numbers, look different.
void TellLeadingLetters(std::span<CPageBlock> blocks)
{
    constexpr int EnoughOnes = 3;
    CShapeCounts ones;
    CShapeCounts letters;
    std::vector<CTextCharacter*> doubtful;
    for (CPageBlock& block : blocks)
        for (CRecognizerTextLine& line : block.text.lines)
            for (CRecognizerTextWord& word : line.words) {
                CCharacters& characters = CharactersOf(word);
                for (size_t index = 0; index < characters.size(); ++index) {
                    CTextCharacter& sign = characters[index];
                    if (sign.character == u'I')
                        ++letters[sign.grapheme];
                    else if (sign.character == u'1' && index > 0 && IsDigit(characters[index - 1]))
                        ++ones[sign.grapheme];
                    else if (sign.character == u'1' && index == 0 && characters.size() > 2
                             && characters[1].character == u':')
                        doubtful.push_back(&sign);
                }
            }
    if (ones.empty() || ones[MostFrequent(ones)] < EnoughOnes)
        return;
    for (CTextCharacter* sign : doubtful)
        if (sign->grapheme != MostFrequent(ones) && letters.contains(sign->grapheme))
            sign->character = u'I';
}

void TellFigures(CWords& words, int xHeight)
{
    TellIndexedLetters(words);
    TellFiguresOfParts(words);
    TellFiguresByMarks(words);
    TellThousands(words);
    TellLoneFigures(words, xHeight);
    TellSmallNoughts(words);
    TellZeros(words);
    TellThaiZeros(words);
}

} // namespace Kestrel
