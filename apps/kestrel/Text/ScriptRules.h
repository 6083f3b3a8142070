// What the library cannot know of the words of some scripts. Each is in the file of its script.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

// ArabicWords: what the ink of a word does not tell, but the white in it and the letters beside it do. The line is
// still as it is printed. Many letters do not join the next one, and without a dictionary the library takes the white
// behind them for a space. This goes by how the white between the letters of the line falls into narrow and wide.
void SettleArabicSpaces(CRecognizerTextLine& line);
// Takes a line whose spaces are settled.
void RestoreArabicLetters(CRecognizerTextLine& line);

// HebrewWords: the letters before a foreign name or a number, in a line as it is printed. False for a line without a
// Hebrew letter.
bool SettleHebrewWords(CRecognizerTextLine& line);
// The marks of quotations and abbreviations, in a line as it is typed.
void RestoreHebrewMarks(CRecognizerTextLine& line);

// ThaiVowels: makes one character of a vowel that was read as two shapes.
void ComposeThaiVowels(CRecognizerTextLine& line);

} // namespace Kestrel
