#include "Output/Signs.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>
#include <utility>

namespace Kestrel {
namespace {

// Whether there is room for a space on either side of a sign.
bool HasRoom(const CWords& words, CWords::const_iterator word, size_t index, int xHeight)
{
    const CCharacters& characters = word->Best().characters;
    const auto isFar = [&](const CRect& left, const CRect& right) {
        return right.left - left.right >= NarrowestSpace * xHeight;
    };
    const bool hasRoomBefore =
        index > 0 ? isFar(characters[index - 1].rect, characters[index].rect)
                  : word == words.begin() || isFar(std::prev(word)->Best().Rect(), characters[index].rect);
    const bool hasRoomAfter =
        index + 1 < characters.size()
            ? isFar(characters[index].rect, characters[index + 1].rect)
            : std::next(word) == words.end() || isFar(characters[index].rect, std::next(word)->Best().Rect());
    return hasRoomBefore && hasRoomAfter;
}

// Makes words of the sign and of what stands on either side.
void SetApart(CWords& words, CWords::iterator word, size_t index)
{
    if (index + 1 < CharactersOf(*word).size())
        word = PartWord(words, word, index + 1);
    if (index > 0)
        PartWord(words, word, index);
}

bool IsInsideNumber(const CCharacters& characters, size_t index)
{
    return index > 0 && index + 1 < characters.size() && IsDigit(characters[index - 1])
           && IsDigit(characters[index + 1]) && !characters[index + 1].flags.Has(CharacterFlag::Superscript);
}

bool IsGreek(const CTextCharacter& character)
{
    return character.character >= u'Ά' && character.character <= u'ώ';
}

// The library has one dot at mid-height, and takes that of "6 pages · 2 MB" and the Greek semicolon for a bullet or a
// hyphen. It is no bigger than a full stop.
void TellMiddleDots(CWords& words, int xHeight, double fullStop)
{
    constexpr double Tolerance = 1.33;
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        for (size_t index = 0; index < characters.size(); ++index) {
            CTextCharacter& dot = characters[index];
            const int width = dot.rect.Width();
            const int height = dot.rect.Height();
            if ((dot.character != u'•' && dot.character != u'-') || 3 * width > 4 * height
                || width + height > 2 * Tolerance * fullStop * xHeight)
                continue;
            if (IsInsideNumber(characters, index)) {
                dot.character = u'.'; // of old-style figures, which hang below the line
            } else if (index > 0 && index + 1 == characters.size() && IsGreek(characters[index - 1])) {
                dot.character = u'·';
            } else if (HasRoom(words, word, index, xHeight)) {
                dot.character = u'·';
                SetApart(words, word, index);
                break;
            }
        }
    }
}

// A number, or a letter that stands for one as in "(W × H)".
bool IsFactor(CRecognizerTextWord& word, const CTextCharacter& nearest)
{
    return IsDigit(nearest) || std::ranges::count_if(CharactersOf(word), IsAlphanumeric) == 1;
}

// Between signs no higher than small letters, the library takes capitals for small ones.
void RestoreCapital(CRecognizerTextWord& word)
{
    for (CTextCharacter& letter : CharactersOf(word))
        if (IsLetter(letter) && letter.flags.Has(CharacterFlag::SmallCaps))
            letter.character = char16_t(std::toupper(letter.character));
}

// The sign of "15 × 20 cm" is lower than an x.
void TellTimesSigns(CWords& words, int xHeight)
{
    constexpr double HighestSign = 0.9;
    const auto isSign = [&](const CTextCharacter& sign) {
        return (sign.character == u'x' || sign.character == u'X') && sign.rect.Height() <= HighestSign * xHeight;
    };
    for (auto word = words.begin(); word != words.end(); ++word) {
        CCharacters& characters = CharactersOf(*word);
        for (size_t index = 1; index + 1 < characters.size(); ++index) {
            if (isSign(characters[index]) && IsDigit(characters[index - 1]) && IsDigit(characters[index + 1])) {
                characters[index].character = u'×';
                if (HasRoom(words, word, index, xHeight))
                    SetApart(words, word, index);
                break;
            }
        }
        const auto next = std::next(word);
        if (word == words.begin() || next == words.end() || characters.size() > 1 || !isSign(characters[0]))
            continue;
        const auto previous = std::prev(word);
        if (IsFactor(*previous, CharactersOf(*previous).back()) && IsFactor(*next, CharactersOf(*next).front())) {
            characters[0].character = u'×';
            RestoreCapital(*previous);
            RestoreCapital(*next);
        }
    }
}

// Hebrew, Arabic or Thai.
bool HasEasternLetter(const CRecognizerTextWord& word)
{
    return std::ranges::any_of(
        word.Best().characters,
        [](const CTextCharacter& sign) { return sign.character >= u'\u0590' && sign.character < u'\u0E80'; });
}

// The l of "Paint, 2.5 l" passes for an I or a 1, even within the number. It ends a cell of a few words.
void TellLitres(CWords& words, int xHeight)
{
    // The litre is another word there, and a line may begin with the price.
    if (std::ranges::any_of(words, HasEasternLetter))
        return;
    constexpr double WidestGap = 1.25;
    constexpr double CellGap = 2;
    constexpr int MostWords = 7;
    constexpr std::u16string_view LookAlikes = u"1I|";
    int wordsInCell = 0;
    for (auto word = words.begin(); word != words.end(); ++word) {
        const CTextCharacter sign = CharactersOf(*word).back();
        const auto next = std::next(word);
        ++wordsInCell;
        if (next != words.end() && !next->Best().flags.Has(TextWordFlag::Leader)
            && next->Best().Rect().left - sign.rect.right < CellGap * xHeight)
            continue;
        const bool isShort = std::exchange(wordsInCell, 0) <= MostWords;
        const bool isInNumber = CharactersOf(*word).size() > 1;
        auto number = isInNumber || word == words.begin() ? word : std::prev(word);
        if (!isShort || LookAlikes.find(sign.character) == LookAlikes.npos
            || (number != words.begin() && std::ranges::none_of(CharactersOf(*std::prev(number)), IsLetter)))
            continue;
        const size_t length = CharactersOf(*number).size() - isInNumber;
        const CTextCharacter& digit = CharactersOf(*number)[length - 1];
        const int gap = sign.rect.left - digit.rect.right;
        // In many faces, two ones have as much white between them as there is in a space.
        const bool mayBeEleven = sign.character == u'1' && digit.character == u'1';
        if (!IsDigit(digit) || mayBeEleven || gap < NarrowestSpace * xHeight || gap > WidestGap * xHeight)
            continue;
        if (isInNumber)
            number = PartWord(words, word, length);
        SetSpaceAfter(*number, true);
        CharactersOf(*word).back().character = u'l';
    }
}

// The bracket of "[1]" passes for a letter or a figure, but none of these reaches as far up and down as the other one.
void CloseBrackets(CWords& words)
{
    constexpr std::u16string_view LookAlikes = u"1[jJlI|";
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto opening = std::ranges::find(characters, u'[', &CTextCharacter::character);
        if (opening == characters.end() || std::ranges::count(characters, u']', &CTextCharacter::character) > 0)
            continue;
        const auto matches = [&](const CTextCharacter& character) {
            return LookAlikes.find(character.character) != LookAlikes.npos
                   && std::abs(character.rect.top - opening->rect.top) <= 2
                   && std::abs(character.rect.bottom - opening->rect.bottom) <= 2;
        };
        const auto closing = std::find_if(characters.rbegin(), std::make_reverse_iterator(opening + 1), matches);
        if (closing != std::make_reverse_iterator(opening + 1))
            closing->character = u']';
    }
}

// The two brackets of "pipe()" pass for one round letter. They reach below the line, which no O does, and no word ends
// in a small letter and a Q.
void TellEmptyBrackets(CWords& words, int xHeight)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto sign = std::ranges::find_if(characters, [](const CTextCharacter& character) {
            return character.character == u'Q' || character.character == u'O';
        });
        const bool endsWord =
            sign != characters.end() && std::none_of(std::next(sign), characters.end(), IsAlphanumeric);
        if (!endsWord || sign == characters.begin() || !IsSmallLetter(*std::prev(sign))
            || 2 * sign->rect.Height() < 3 * xHeight)
            continue;
        if (sign->character == u'O' && 8 * (sign->rect.bottom - std::prev(sign)->rect.bottom) < xHeight)
            continue;
        CTextCharacter closing = *sign;
        sign->character = u'(';
        closing.character = u')';
        closing.rect.left = sign->rect.right = (sign->rect.left + sign->rect.right) / 2;
        characters.insert(std::next(sign), closing);
    }
}

// "NT$510" and "US$5" are single words.
void JoinDollarSigns(CWords& words, int xHeight)
{
    constexpr size_t LongestCountry = 2;
    for (auto word = words.begin(), next = word; word != words.end(); word = next) {
        next = std::next(word);
        const CCharacters& country = CharactersOf(*word);
        if (next != words.end() && country.size() <= LongestCountry && CharactersOf(*next).front().character == u'$'
            && std::ranges::all_of(
                country,
                [](const CTextCharacter& letter) { return letter.character >= u'A' && letter.character <= u'Z'; })
            && CharactersOf(*next).front().rect.left - country.back().rect.right < NarrowestSpace * xHeight)
            SetSpaceAfter(*word, false);
    }
}

// A dash before a number is a minus sign. Where it was typed as a hyphen it stays one.
void TellMinusSigns(CWords& words)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        if (characters.size() > 1 && characters[0].character == u'–' && IsDigit(characters[1]))
            characters[0].character = u'−';
    }
}

bool IsCyrillic(const CTextCharacter& character)
{
    return character.character >= u'А' && character.character <= u'я';
}

// Signs that the library knows only as a likeness of others.
void TellRaisedSigns(CWords& words)
{
    const bool isCyrillic = std::ranges::any_of(
        words, [](CRecognizerTextWord& word) { return std::ranges::any_of(CharactersOf(word), IsCyrillic); });
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (size_t index = 1; index < characters.size(); ++index) {
            CTextCharacter& left = characters[index - 1];
            CTextCharacter& sign = characters[index];
            if (left.character == u'°' && sign.character == u'С')
                sign.character = u'C'; // of Celsius, and no Cyrillic letter
            if (sign.character != u'°')
                continue;
            if (left.character == u'.') { // the Spanish "n.º"
                sign.character = u'º';
            } else if (left.character == u'N' && isCyrillic) {
                left.character = u'№';
                left.rect |= sign.rect;
                characters.erase(characters.begin() + index);
            }
        }
    }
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

// "m²" is a character of its own, which the library reads as a raised figure.
void TellPowers(CWords& words)
{
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (size_t index = 1; index < characters.size(); ++index) {
            CTextCharacter& power = characters[index];
            const bool isUnit = characters[index - 1].character == u'm' || characters[index - 1].character == u'м';
            if (!isUnit || !power.flags.Has(CharacterFlag::Superscript)
                || (power.character != u'2' && power.character != u'3'))
                continue;
            power.character = power.character == u'2' ? u'²' : u'³';
            power.flags.Set(CharacterFlag::Superscript, false);
        }
    }
}

char16_t ToFigure(char16_t character)
{
    constexpr std::u16string_view Ones = u"Iil";
    if (character == u'O' || character == u'o')
        return u'0';
    return Ones.find(character) != Ones.npos ? u'1' : character;
}

// The first half of a British postcode, such as OX16; nothing if the characters cannot be one. No area has an I in the
// second place, and no district begins with a 0.
std::optional<std::u16string> ReadPostalDistrict(std::span<const CTextCharacter> characters)
{
    if (characters.size() < 2 || characters.size() > 4)
        return std::nullopt;
    std::u16string district;
    for (const CTextCharacter& character : characters)
        district += character.character;
    const auto isCapital = [](char16_t character) { return character >= u'A' && character <= u'Z'; };
    size_t figures = 1;
    district[0] = district[0] == u'0' ? u'O' : district[0];
    if (ToFigure(district[1]) == u'0' || (isCapital(district[1]) && district[1] != u'I')) {
        district[1] = district[1] == u'0' ? u'O' : district[1];
        figures = 2;
    }
    if (!isCapital(district[0]) || !isCapital(district[figures - 1]) || figures == district.size())
        return std::nullopt;
    std::transform(district.begin() + figures, district.end(), district.begin() + figures, ToFigure);
    const bool endsInLetter = district.size() > figures + 1 && isCapital(district.back());
    const auto isFigure = [](char16_t character) { return character >= u'0' && character <= u'9'; };
    return std::all_of(district.begin() + figures, district.end() - endsInLetter, isFigure) ? std::optional(district)
                                                                                            : std::nullopt;
}

// The second half, such as 5TH, perhaps with a mark behind it.
bool IsPostalUnit(std::span<const CTextCharacter> characters)
{
    static constexpr std::u16string_view UnitLetters = u"ABDEFGHJLNPQRSTUWXYZ";
    const auto isUnitLetter = [](const CTextCharacter& letter) {
        return UnitLetters.find(letter.character) != UnitLetters.npos;
    };
    if (characters.size() < 3 || !isUnitLetter(characters[1]) || !isUnitLetter(characters[2]))
        return false;
    const char16_t sector = ToFigure(characters[0].character);
    return sector >= u'0' && sector <= u'9' && std::ranges::none_of(characters.subspan(3), IsAlphanumeric);
}

// In "OX16 5TH" the place of a character tells whether it is a letter or a figure. Between two figures the library may
// lose the space.
void TellPostcodes(CWords& words, int xHeight)
{
    constexpr size_t UnitLength = 3;
    constexpr double WidestJoint = 0.35;
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (const std::span<const CTextCharacter> whole = CharactersOf(*word); whole.size() > UnitLength) {
            const size_t length = whole.size() - UnitLength;
            if (whole[length].rect.left - whole[length - 1].rect.right > WidestJoint * xHeight
                && IsPostalUnit(whole.subspan(length)) && ReadPostalDistrict(whole.first(length)))
                word = PartWord(words, word, length);
        }
        const auto next = std::next(word);
        if (next == words.end() || !IsPostalUnit(CharactersOf(*next)))
            continue;
        CCharacters& characters = CharactersOf(*word);
        CTextCharacter& sector = CharactersOf(*next).front();
        const std::optional<std::u16string> district = ReadPostalDistrict(characters);
        if (!district || (!IsDigit(sector) && std::ranges::none_of(characters, IsDigit)))
            continue;
        SetSpaceAfter(*word, true);
        sector.character = ToFigure(sector.character);
        for (size_t index = 0; index < characters.size(); ++index)
            characters[index].character = (*district)[index];
    }
}

// In a date or a number of several parts, as in "27/10" and "734-80", small round letters are noughts. A part without
// them may be a Roman numeral.
void TellFiguresOfParts(CWords& words)
{
    const auto isSeparator = [](const CTextCharacter& sign) {
        return sign.character == u'/' || sign.character == u'-';
    };
    const auto isFigureLike = [](const CTextCharacter& sign) {
        const char16_t figure = ToFigure(sign.character);
        return figure >= u'0' && figure <= u'9';
    };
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

// The rule under a heading goes on as a row of underscores.
void DropUnderline(CWords& words)
{
    const auto isRule = [](CRecognizerTextWord& word) {
        return std::ranges::all_of(CharactersOf(word), [](const CTextCharacter& character) {
            return character.character == u'_' || character.character == u'\uFFFD';
        });
    };
    const auto end = std::find_if_not(words.rbegin(), words.rend(), isRule);
    if (end == words.rbegin() || end == words.rend() || !CharactersOf(*end).back().flags.Has(CharacterFlag::Underlined))
        return;
    SetSpaceAfter(*end, true);
    words.erase(end.base(), words.end());
}

bool HasHebrewOrThai(const CWords& words)
{
    return std::ranges::any_of(
        words,
        [](const CRecognizerTextWord& word) {
            return std::ranges::any_of(
                word.Best().characters,
                [](const CTextCharacter& character) {
                    return (character.character >= u'א' && character.character <= u'ת')
                           || (character.character >= u'ก' && character.character <= u'๏');
                });
        });
}

// The library takes the commas of these scripts for full stops where the print is so small that they have hardly a
// tail. They are still higher than wide, and reach below the line.
void TellCommas(CWords& words, int xHeight)
{
    if (!HasHebrewOrThai(words))
        return;
    constexpr double LeastDepth = 0.12; // in heights of the small letters
    constexpr double LeastSlimness = 1.2;
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        for (size_t index = 0; characters.size() > 1 && index < characters.size(); ++index) {
            CTextCharacter& mark = characters[index];
            const CRect& neighbour = characters[index == 0 ? 1 : index - 1].rect;
            if (mark.character == u'.' && mark.rect.bottom - neighbour.bottom >= LeastDepth * xHeight
                && 5 * neighbour.Height() > 4 * xHeight && mark.rect.Height() >= LeastSlimness * mark.rect.Width())
                mark.character = u',';
        }
    }
}

} // namespace

std::optional<double> MeasureFullStops(std::span<CPageBlock> blocks)
{
    std::vector<double> widths;
    for (CPageBlock& block : blocks)
        for (CRecognizerTextLine& line : block.text.lines)
            for (CRecognizerTextWord& word : line.words)
                for (const CTextCharacter& character : CharactersOf(word))
                    if (character.character == u'.')
                        widths.push_back(double(character.rect.Width()) / std::max(GetXHeight(line), 1));
    return widths.empty() ? std::nullopt : std::optional(Median(widths));
}

void RestoreCommas(std::span<CTextCharacter* const> characters, int size)
{
    constexpr std::u16string_view Amount = u"0.000.00";
    constexpr size_t CommaFromEnd = 7;
    const auto isPoint = [](const CTextCharacter* sign) { return sign->character == u'.'; };
    const auto isFigure = [](const CTextCharacter* sign) { return IsDigit(*sign); };
    const auto matches = [&](const CTextCharacter* sign, char16_t part) {
        return part == u'0' ? isFigure(sign) : isPoint(sign);
    };
    const auto endsNumber = [&](const CTextCharacter* left, const CTextCharacter* right) {
        return !(isFigure(left) || isPoint(left)) || !(isFigure(right) || isPoint(right))
               || 2 * (right->rect.left - left->rect.right) > size;
    };
    for (auto next = characters.begin(); next != characters.end();) {
        // Without the full stop behind it or the leader before it.
        const auto first = std::find_if_not(next, characters.end(), isPoint);
        const auto last = std::adjacent_find(first, characters.end(), endsNumber);
        next = last == characters.end() ? last : std::next(last);
        std::span<CTextCharacter* const> number(first, next);
        while (!number.empty() && isPoint(number.back()))
            number = number.first(number.size() - 1);
        if (number.size() >= Amount.size() && std::ranges::equal(number.last(Amount.size()), Amount, matches)
            && std::ranges::all_of(number.first(number.size() - Amount.size()), isFigure))
            number[number.size() - CommaFromEnd]->character = u',';
    }
}

void TellSigns(CWords& words, int xHeight, std::optional<double> fullStop)
{
    TellCommas(words, xHeight);
    if (fullStop)
        TellMiddleDots(words, xHeight, *fullStop);
    TellTimesSigns(words, xHeight);
    JoinDollarSigns(words, xHeight);
    TellMinusSigns(words);
    TellRaisedSigns(words);
    TellIndexedLetters(words);
    TellPowers(words);
    TellLitres(words, xHeight);
    TellPostcodes(words, xHeight);
    TellFiguresOfParts(words);
    TellFiguresByMarks(words);
    CloseBrackets(words);
    TellEmptyBrackets(words, xHeight);
    DropUnderline(words);
}

} // namespace Kestrel
