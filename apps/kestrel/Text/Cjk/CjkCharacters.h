// The characters of Chinese, Japanese and Korean, by kind.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

inline bool IsKana(char16_t character)
{
    return character >= u'ぁ' && character <= u'ヶ';
}

inline bool IsKatakana(char16_t character)
{
    return character >= u'ァ' && character <= u'ヶ';
}

inline bool IsIdeograph(char16_t character)
{
    return character >= u'㐀' && character <= u'\u9FFF';
}

inline bool IsNumeral(char16_t character)
{
    return IsAmong(character, u"〇一二三四五六七八九");
}

inline bool IsHangul(char16_t character)
{
    return character >= u'가' && character <= u'힣';
}

// Unicode orders the syllables by first consonant, vowel and last consonant.
inline constexpr char16_t FirstHangul = u'가';
inline constexpr int HangulVowelCount = 21;
inline constexpr int HangulLastConsonantCount = 28; // with none

inline int GetHangulVowel(char16_t syllable)
{
    return (syllable - FirstHangul) / HangulLastConsonantCount % HangulVowelCount;
}

inline int GetHangulLastConsonant(char16_t syllable)
{
    return (syllable - FirstHangul) % HangulLastConsonantCount;
}

inline bool IsFullWidthMark(char16_t character)
{
    return IsAmong(character, u"。，、：；！？");
}

} // namespace Kestrel
