#include "Text/TypographyRules.h"

#include <algorithm>
#include <iterator>

namespace Kestrel {

// The two brackets of "pipe()" pass for one round letter. They reach below the line, which no O does, and no word ends
// in small letters and a Q, but for names such as iQ.
void RestoreEmptyBrackets(CWords& words, int xHeight)
{
    constexpr std::ptrdiff_t ShortestName = 2;
    for (CRecognizerTextWord& word : words) {
        CCharacters& characters = CharactersOf(word);
        const auto sign = std::ranges::find_if(characters, [](const CTextCharacter& character) {
            return character.character == u'Q' || character.character == u'O';
        });
        const bool endsWord =
            sign != characters.end() && std::none_of(std::next(sign), characters.end(), IsAsciiAlphanumeric);
        if (!endsWord || sign - characters.begin() < ShortestName || !IsSmallLetter(*std::prev(sign))
            || 2 * sign->rect.Height() < 3 * xHeight)
            continue;
        if (sign->character == u'O' && 8 * (sign->rect.bottom - std::prev(sign)->rect.bottom) < xHeight)
            continue;
        CTextCharacter closing = TakeRightHalf(*sign);
        sign->character = u'(';
        closing.character = u')';
        characters.insert(std::next(sign), closing);
    }
}

} // namespace Kestrel
