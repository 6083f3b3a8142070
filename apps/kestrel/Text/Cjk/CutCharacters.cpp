#include "Text/Cjk/CjkRules.h"

#include <optional>

namespace Kestrel {
namespace {

// A syllable may lose its last stroke. Tells whether an upright one would make another vowel of that of the syllable,
// the next in Unicode's order: ㅓ becomes ㅔ.
bool TakesStroke(char16_t syllable)
{
    return IsHangul(syllable) && GetHangulLastConsonant(syllable) == 0
           && IsAmong(char16_t(u'ㅏ' + GetHangulVowel(syllable)), u"ㅏㅑㅓㅕㅡ");
}

// Those of a percent sign whose stroke has faded. The full stop after a degree sign would stand further off.
bool AreRingsOfPercent(const CTextCharacter& left, const CTextCharacter& right)
{
    return left.character == u'°' && IsAmong(right.character, u"°。0oO〇") && right.rect.left <= left.rect.right;
}

// Where Latin words hide the pitch of a line. Behind a real I, the other character would have its whole width.
bool AreHalvesOfNi(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    return IsAmong(left.character, u"Il|1") && right.character == u'こ'
           && (left.rect | right.rect).Width() < 0.95 * size;
}

// In a column these are two characters for one, but stand closer than characters do.
bool AreStrokesOfTwo(const CTextCharacter& left, const CTextCharacter& right, int size)
{
    const auto isStroke = [&](const CTextCharacter& stroke) {
        return IsAmong(stroke.character, u"一ー—-_") && 4 * stroke.rect.Width() < size
               && 2 * stroke.rect.Height() > size;
    };
    return isStroke(left) && isStroke(right) && (left.rect | right.rect).Width() < 0.85 * size;
}

} // namespace

void JoinCutCharacters(CRecognizerTextLine& line, int size, bool isColumn)
{
    constexpr char16_t Joined = 0;          // what is left of a character that has become part of the one before it
    constexpr double WidestCharacter = 1.1; // in ideographs; two whole ones are wider
    const std::vector<CTextCharacter*> characters = ListCharacters(line);
    for (size_t index = 1; index < characters.size(); ++index) {
        CTextCharacter& left = *characters[index - 1];
        CTextCharacter& right = *characters[index];
        std::optional<char16_t> whole;
        if (TakesStroke(left.character) && IsAmong(right.character, u"Il|1"))
            whole = left.character + HangulLastConsonantCount; // the same with the next vowel
        else if (AreRingsOfPercent(left, right))
            whole = u'%';
        else if (AreHalvesOfNi(left, right, size))
            whole = u'に';
        else if (isColumn && AreStrokesOfTwo(left, right, size))
            whole = u'二';
        if (whole && (left.rect | right.rect).Width() < WidestCharacter * size) {
            left.character = *whole;
            left.rect |= right.rect;
            right.character = Joined;
        }
    }
    for (CRecognizerTextWord& word : line.words)
        std::erase_if(
            CharactersOf(word), [](const CTextCharacter& half) { return half.character == Joined; });
    line.words.remove_if([](const CRecognizerTextWord& word) { return word.Best().characters.empty(); });
}

} // namespace Kestrel
