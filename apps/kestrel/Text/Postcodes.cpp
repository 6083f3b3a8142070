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
    constexpr std::u16string_view Forms[] = { u"AA9", u"AA99", u"AA9A", u"A9", u"A99", u"A9A" };
    const auto fits = [](char16_t sign, char16_t part) {
        return part == u'9' ? IsFigure(sign) : sign >= u'A' && sign <= u'Z';
    };
    for (const std::u16string_view form : Forms) {
        std::u16string district;
        for (size_t index = 0; index < characters.size() && characters.size() == form.size(); ++index) {
            const char16_t sign = characters[index].character;
            district += form[index] == u'9' ? ToFigure(sign) : sign == u'0' ? u'O' : sign;
        }
        if (std::ranges::equal(district, form, fits) && !IsAmong(district[1], u"I0"))
            return district;
    }
    return std::nullopt;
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
    return IsFigure(ToSector(characters[0])) && std::ranges::none_of(characters.subspan(3), IsAsciiAlphanumeric);
}

// As in "VOL. II 2ND EDITION".
bool IsOrdinal(std::span<const CTextCharacter> unit)
{
    constexpr std::u16string_view Endings[] = { u"ST", u"ND", u"RD", u"TH" };
    return std::ranges::any_of(Endings, [&](std::u16string_view ending) {
        return unit[1].character == ending[0] && unit[2].character == ending[1];
    });
}

} // namespace

void TellPostcodes(CWords& words)
{
    for (auto word = words.begin(); word != words.end(); ++word) {
        const auto next = std::next(word);
        if (next == words.end() || !IsPostalUnit(CharactersOf(*next)))
            continue;
        CTextCharacter& sector = CharactersOf(*next).front();
        // As in "THE A1 OLD ROAD".
        if (!IsDigit(sector) && !FigureByShape(sector) && next->Best().flags.Has(TextWordFlag::InDictionary))
            continue;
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
