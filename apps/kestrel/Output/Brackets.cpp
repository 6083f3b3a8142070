#include "Output/Brackets.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <string_view>

namespace Kestrel {
namespace {

// The bracket of "[1]" passes for a letter or a figure, but few of these reach as far up and down as the other one. The
// J of "[Jan" does, and does not end the word.
void CloseBrackets(CWords& words)
{
    constexpr std::u16string_view LookAlikes = u"1[jJlI|";
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto opening = std::ranges::find(characters, u'[', &CTextCharacter::character);
        if (opening == characters.end() || std::ranges::count(characters, u']', &CTextCharacter::character) > 0)
            continue;
        const auto matches = [&](const CTextCharacter& character) {
            return IsAmong(character.character, LookAlikes) && std::abs(character.rect.top - opening->rect.top) <= 2
                   && std::abs(character.rect.bottom - opening->rect.bottom) <= 2;
        };
        const auto closing =
            std::find_if_not(characters.rbegin(), std::make_reverse_iterator(opening + 1),
                             [](const CTextCharacter& character) { return IsAmong(character.character, u".,;:)"); });
        if (closing != std::make_reverse_iterator(opening + 1) && matches(*closing))
            closing->character = u']';
    }
}

// The two brackets of "pipe()" pass for one round letter. They reach below the line, which no O does, and no word ends
// in small letters and a Q, but for names such as iQ.
void TellEmptyBrackets(CWords& words, int xHeight)
{
    constexpr std::ptrdiff_t ShortestName = 2;
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto sign = std::ranges::find_if(characters, [](const CTextCharacter& character) {
            return character.character == u'Q' || character.character == u'O';
        });
        const bool endsWord =
            sign != characters.end() && std::none_of(std::next(sign), characters.end(), IsAlphanumeric);
        if (!endsWord || sign - characters.begin() < ShortestName || !IsSmallLetter(*std::prev(sign))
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

} // namespace

void RestoreBrackets(CWords& words, int xHeight)
{
    CloseBrackets(words);
    TellEmptyBrackets(words, xHeight);
}

} // namespace Kestrel
