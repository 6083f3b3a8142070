// What the ink of an Arabic word does not tell, but the white in it and the letters beside it do. The line is still as
// it is printed.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// Many letters do not join the next one, and without a dictionary the library takes the white behind them for a space.
// Goes by how the white between the letters of the line falls into narrow and wide.
void SettleArabicSpaces(CRecognizerTextLine& line);

// Takes a line whose spaces are settled.
void RestoreArabicLetters(CRecognizerTextLine& line);

} // namespace Kestrel
