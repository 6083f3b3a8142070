// Hangul syllables and the letters (jamo) they are built from. Characters here are compatibility jamo, U+3131 to
// U+3163. "Vertical" says that the pieces of a syllable are stacked, not side by side.
#pragma once

#include "Graphemes/Containers/GridSet.h"

namespace Kestrel {

// Two to four jamo; any other character gives itself.
std::u16string DecomposeHangulSyllable(char16_t symbol);
// What makes no syllable stays as it is.
std::u16string ComposeHangulSyllables(std::u16string_view jamo);
// 0 when the two make no syllable.
char16_t ComposeJamoPair(char16_t initial, char16_t vowel);

struct CHangulSyllableShape {
    std::u16string jamo;
    bool isVowelAtRight; // otherwise below the initial
};

CHangulSyllableShape ClassifyHangulSyllable(char16_t syllable);

// The left half of a composite jamo, or 0.
char16_t GetSplitFirstPart(char16_t jamo);
// What may be left of a syllable when its lower or right end is cut off.
std::u16string GetSyllableParts(char16_t symbol, bool vertical);
CGridArray GetSyllablePartGraphemes(GridId grid, bool vertical);

// 0 unless the grapheme is a Hangul Jamo that has one.
char16_t GetCompatibilityJamo(GridId grid);
// A jamo, or a syllable of two that lie along the direction: something that may take on another piece.
bool IsSimpleKoreanGrapheme(GridId grid, bool vertical);
// NoGrid when the pieces make no syllable.
GridId MergeKoreanGraphemes(GridId first, GridId second, bool vertical);

// 가 and 기.
bool IsVowelAToIPair(GridId first, GridId second);
bool IsBarRoundPair(GridId bar, GridId round);

} // namespace Kestrel
