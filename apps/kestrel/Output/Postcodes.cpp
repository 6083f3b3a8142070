/*
 * Finds British postcodes among the words of a line, puts right letters and figures that were
 * mistaken for each other, and sees to the space between the halves. For each word, TellPostcodes
 * first parts a postcode that was read as one word, then asks whether the next word can be a
 * second half. If so, a lone figure is joined to the letters before it, and the first half is read
 * and written back.
 */
#include "Output/Postcodes.h"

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
    // The index at which the figures begin: 1 after an area of one letter, 2 after one of two.
    // "S016" has a 0 in second place, which becomes an O, so the figures begin at 2 and the result
    // is SO16.
    size_t figures = 1;
    district[0] = district[0] == u'0' ? u'O' : district[0];
    if (ToFigure(district[1]) == u'0' || (isCapital(district[1]) && district[1] != u'I')) {
        district[1] = district[1] == u'0' ? u'O' : district[1];
        figures = 2;
    }
    // Letters alone, such as "OX", make no district.
    if (!isCapital(district[0]) || !isCapital(district[figures - 1]) || figures == district.size())
        return std::nullopt;
    std::transform(district.begin() + figures, district.end(), district.begin() + figures, ToFigure);
    // A district may end in a letter, as W1A does, but only with a figure before it.
    const bool endsInLetter = district.size() > figures + 1 && isCapital(district.back());
    return std::all_of(district.begin() + figures, district.end() - endsInLetter, IsFigure) ? std::optional(district)
                                                                                            : std::nullopt;
}

// The second half, such as 5TH, perhaps with a mark behind it.
bool IsPostalUnit(std::span<const CTextCharacter> characters)
{
    // C, I, K, M, O and V do not occur in the second half.
    static constexpr std::u16string_view UnitLetters = u"ABDEFGHJLNPQRSTUWXYZ";
    const auto isUnitLetter = [](const CTextCharacter& letter) { return IsAmong(letter.character, UnitLetters); };
    if (characters.size() < 3 || !isUnitLetter(characters[1]) || !isUnitLetter(characters[2]))
        return false;
    return IsFigure(ToFigure(characters[0].character)) && std::ranges::none_of(characters.subspan(3), IsAlphanumeric);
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
    // Joined as it was read; the caller corrects it with the rest of the district. The erased
    // iterator is dead after this, so the caller must go on with the one returned.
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
            // "OX165TH" is parted at 4, between the 6 and the 5. With small letters 20 high, the
            // gap there must be wider than 7.
            const size_t length = whole.size() - UnitLength;
            if (GapBetween(whole[length - 1], whole[length]) > WidestJoint * xHeight
                && IsPostalUnit(whole.subspan(length)) && ReadPostalDistrict(whole.first(length)))
                word = PartWord(words, word, length);
        }
        const auto next = std::next(word);
        if (next == words.end() || !IsPostalUnit(CharactersOf(*next)))
            continue;
        word = JoinLoneFigure(words, word);
        CCharacters& characters = CharactersOf(*word);
        CTextCharacter& sector = CharactersOf(*next).front();
        const std::optional<std::u16string> district = ReadPostalDistrict(characters);
        // At least one figure must have been read as such, or two words of letters could be turned
        // into a postcode.
        if (!district || (!IsDigit(sector) && std::ranges::none_of(characters, IsDigit)))
            continue;
        SetSpaceAfter(*word, true);
        sector.character = ToFigure(sector.character);
        // The district has as many characters as the word, so each corrected one keeps its place
        // and rectangle.
        for (size_t index = 0; index < characters.size(); ++index)
            characters[index].character = (*district)[index];
    }
}

} // namespace Kestrel
