/*
 * Mends separators in amounts by the shape of the number around them. One rule splits a row of
 * characters into numbers and makes a comma of the first of two points when its ink reaches low
 * enough. The other goes word by word and parts a T or F into the figure 1 and an apostrophe. Both
 * change the characters in place.
 */
#include "Text/TypographyRules.h"

#include <algorithm>

namespace Kestrel {
namespace {

// A 0 of the pattern stands for any figure.
bool Matches(const CTextCharacter* sign, char16_t part)
{
    return part == u'0' ? IsDigit(*sign) : sign->character == part;
}

} // namespace

void RestoreCommas(std::span<CTextCharacter* const> characters, int size)
{
    // Only the end of a number is held against this, and nothing but figures may stand before it:
    // 12.345.67 passes, 1.234.567 does not.
    constexpr std::u16string_view Amount = u"0.000.00";
    constexpr size_t CommaFromEnd = 7;
    constexpr size_t PointFromEnd = 3;
    constexpr double LeastTail = 0.06;
    const auto isPoint = [](const CTextCharacter* sign) { return sign->character == u'.'; };
    const auto isFigure = [](const CTextCharacter* sign) { return IsDigit(*sign); };
    const auto endsNumber = [&](const CTextCharacter* left, const CTextCharacter* right) {
        return !(isFigure(left) || isPoint(left)) || !(isFigure(right) || isPoint(right))
               || 2 * GapBetween(*left, *right) > size;
    };
    for (auto next = characters.begin(); next != characters.end();) {
        // Without the full stop behind it or the leader before it.
        const auto first = std::find_if_not(next, characters.end(), isPoint);
        // Finds the last character of this number, so the next search starts behind it. A letter
        // makes a run of its own, which the pattern rejects.
        const auto last = std::adjacent_find(first, characters.end(), endsNumber);
        next = last == characters.end() ? last : std::next(last);
        std::span<CTextCharacter* const> number(first, next);
        while (!number.empty() && isPoint(number.back()))
            number = number.first(number.size() - 1);
        if (number.size() >= Amount.size() && std::ranges::equal(number.last(Amount.size()), Amount, Matches)
            && std::ranges::all_of(number.first(number.size() - Amount.size()), isFigure)) {
            CTextCharacter& comma = *number[number.size() - CommaFromEnd];
            const int tail = comma.rect.bottom - number[number.size() - PointFromEnd]->rect.bottom;
            // At a size of 50 the tail must be longer than 3, at 10 still longer than 1.
            if (tail > 1 && tail > LeastTail * size)
                comma.character = u',';
        }
    }
}

void RestoreApostrophes(CWords& words)
{
    constexpr int GroupLength = 3;
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto letter = std::ranges::find_if(characters, IsAsciiLetter);
        if (letter == characters.end() || !IsAmong(letter->character, u"TF"))
            continue;
        const auto mark = std::find_if_not(std::next(letter), characters.end(), IsDigit);
        const bool endsGroup = characters.end() - mark > 1 && IsAmong(mark->character, u".'")
                               && (IsDigit(mark[1]) || IsAmong(mark[1].character, u"-–—"));
        // T234.50 becomes 1'234.50, and 2T50.00 becomes 2'150.00.
        const auto length = mark - std::next(letter);
        // The 1 stands before the group of three, or is its first figure.
        const bool isInGroup = length == GroupLength - 1 && letter != characters.begin() && IsDigit(*std::prev(letter));
        if (!endsGroup || (length != GroupLength && !isInGroup))
            continue;
        // The insertion comes last, since it may invalidate the iterator to the letter.
        CTextCharacter second = TakeRightHalf(*letter);
        letter->character = isInGroup ? u'\'' : u'1';
        second.character = isInGroup ? u'1' : u'\'';
        characters.insert(std::next(letter), second);
    }
}

} // namespace Kestrel
