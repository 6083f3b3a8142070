#include "Text/TypographyRules.h"

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace Kestrel {
namespace {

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
    return std::all_of(district.begin() + figures, district.end() - endsInLetter, IsFigure) ? std::optional(district)
                                                                                            : std::nullopt;
}

// The figure that the shape alone was taken for, as in "YO31 8SW", where the dictionary knows SSW. A plain stick says
// nothing, and an O is rounder than a zero.
std::optional<char16_t> FigureByShape(const CTextCharacter& sign)
{
    // What a text layer tells has no other readings.
    const char16_t likeliest = sign.variants.empty() ? sign.character : sign.variants.front().text.front();
    const bool isSlim = 5 * sign.rect.Width() < 4 * sign.rect.Height();
    return IsFigure(likeliest) && likeliest != u'1' && isSlim ? std::optional(likeliest) : std::nullopt;
}

char16_t ToSector(const CTextCharacter& sign)
{
    return FigureByShape(sign).value_or(ToFigure(sign.character));
}

// The second half, such as 5TH, perhaps with a mark behind it.
bool IsPostalUnit(std::span<const CTextCharacter> characters)
{
    static constexpr std::u16string_view UnitLetters = u"ABDEFGHJLNPQRSTUWXYZ";
    const auto isUnitLetter = [](const CTextCharacter& letter) { return IsAmong(letter.character, UnitLetters); };
    if (characters.size() < 3 || !isUnitLetter(characters[1]) || !isUnitLetter(characters[2]))
        return false;
    return IsFigure(ToSector(characters[0])) && std::ranges::none_of(characters.subspan(3), IsAlphanumeric);
}

// As in "VOL. II 2ND EDITION".
bool IsOrdinal(std::span<const CTextCharacter> unit)
{
    constexpr std::u16string_view Endings[] = { u"ST", u"ND", u"RD", u"TH" };
    return std::ranges::any_of(Endings, [&](std::u16string_view ending) {
        return unit[1].character == ending[0] && unit[2].character == ending[1];
    });
}

// The 1 of "NR1 4QP" has much white before it. Returns the district that it was joined to.
CWords::iterator JoinLoneFigure(CWords& words, CWords::iterator figure)
{
    constexpr size_t LongestArea = 2;
    if (figure == words.begin() || CharactersOf(*figure).size() > 1
        || !IsFigure(ToFigure(CharactersOf(*figure).front().character)))
        return figure;
    const auto area = std::prev(figure);
    CCharacters& characters = CharactersOf(*area);
    const auto isCapital = [](const CTextCharacter& letter) { return IsLetter(letter) && !IsSmallLetter(letter); };
    if (characters.size() > LongestArea || !std::ranges::all_of(characters, isCapital))
        return figure;
    characters.push_back(CharactersOf(*figure).front());
    words.erase(figure);
    return area;
}

} // namespace

void TellPostcodes(CWords& words, int xHeight)
{
    constexpr size_t UnitLength = 3;
    constexpr double WidestJoint = 0.35; // in heights of the small letters
    for (auto word = words.begin(); word != words.end(); ++word) {
        if (const std::span<const CTextCharacter> whole = CharactersOf(*word); whole.size() > UnitLength) {
            const size_t length = whole.size() - UnitLength;
            if (GapBetween(whole[length - 1], whole[length]) > WidestJoint * xHeight
                && IsFigure(ToFigure(whole[length].character)) && IsPostalUnit(whole.subspan(length))
                && ReadPostalDistrict(whole.first(length)))
                word = PartWord(words, word, length);
        }
        const auto next = std::next(word);
        if (next == words.end() || !IsPostalUnit(CharactersOf(*next)))
            continue;
        CTextCharacter& sector = CharactersOf(*next).front();
        // As in "THE A1 OLD ROAD".
        if (!IsDigit(sector) && !FigureByShape(sector) && next->Best().flags.Has(TextWordFlag::InDictionary))
            continue;
        word = JoinLoneFigure(words, word);
        CCharacters& characters = CharactersOf(*word);
        const std::optional<std::u16string> district = ReadPostalDistrict(characters);
        const bool isDoubtful = !IsDigit(sector) || IsOrdinal(CharactersOf(*next));
        if (!district || (isDoubtful && std::ranges::none_of(characters, IsDigit)))
            continue;
        SetSpaceAfter(*word, true);
        sector.character = ToSector(sector);
        for (size_t index = 0; index < characters.size(); ++index)
            characters[index].character = (*district)[index];
    }
}

} // namespace Kestrel
