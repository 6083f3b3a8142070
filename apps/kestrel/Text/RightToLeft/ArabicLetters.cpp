#include "Text/RightToLeft/ArabicLetters.h"

#include "Text/TextParts.h"

#include <algorithm>

namespace Kestrel {
namespace {

// A lam and a noon join the next letter, which stands on their left. An alef and a thal look like them and do not.
void RestoreUnjoinedLetters(CCharacters& characters, int xHeight)
{
    constexpr double LeastWhite = 0.12; // less may be a nick in the stroke that joins them
    constexpr std::pair<char16_t, char16_t> Twins[] = { { u'ل', u'ا' }, { u'ن', u'ذ' } };
    for (size_t index = 1; index < characters.size(); ++index) {
        const CTextCharacter& next = characters[index - 1];
        CTextCharacter& letter = characters[index];
        const auto twin = std::ranges::find(Twins, letter.character, &std::pair<char16_t, char16_t>::first);
        if (twin == std::end(Twins) || !IsArabicLetter(next))
            continue;
        // Far more words begin with the article than with two lams.
        const bool mayBeArticle =
            letter.character == u'ل' && next.character == u'ل' && &letter == &characters.back() && index > 2;
        const int white = GapBetween(next, letter);
        if (white >= LeastWhite * xHeight || (mayBeArticle && white > 0))
            letter.character = twin->second;
    }
}

// The teeth at the beginning of a word, of whose two dots one was read as a mark.
void RestoreDots(CCharacters& characters)
{
    constexpr struct {
        std::u16string_view marks;
        char16_t tooth;
        char16_t letter;
    } Teeth[] = { { u".,،", u'ب', u'ي' }, { u"'*", u'ن', u'ت' } };
    if (characters.size() < 3)
        return;
    const CTextCharacter& mark = characters.back();
    CTextCharacter& letter = characters[characters.size() - 2];
    for (const auto& row : Teeth)
        if ((letter.character == row.tooth || letter.character == row.letter) && IsAmong(mark.character, row.marks)) {
            letter.character = row.letter;
            letter.rect |= mark.rect;
            characters.pop_back();
            return;
        }
}

// In some faces a seen has no teeth, and passes for a dash between the letters that it joins.
void RestoreSeens(CCharacters& characters)
{
    for (size_t index = 1; index + 1 < characters.size(); ++index)
        if (IsAmong(characters[index].character, u"—–-_") && IsArabicLetter(characters[index - 1])
            && IsArabicLetter(characters[index + 1]) && GapBetween(characters[index - 1], characters[index]) <= 0
            && GapBetween(characters[index], characters[index + 1]) <= 0)
            characters[index].character = u'س';
}

} // namespace

void RestoreArabicLetters(CRecognizerTextLine& line)
{
    const int xHeight = GetXHeight(line);
    for (CRecognizerTextWord& word : line.words) {
        CCharacters& characters = CharactersOf(word);
        // A text layer knows its letters.
        if (!characters.empty() && characters.front().layerPosition)
            continue;
        RestoreDots(characters);
        RestoreSeens(characters);
        RestoreUnjoinedLetters(characters, xHeight);
    }
}

} // namespace Kestrel
