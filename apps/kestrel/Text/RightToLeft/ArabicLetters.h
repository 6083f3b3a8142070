// Arabic letters whose shape alone does not tell them, but the white and the letters beside them do.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// The line is still as it is printed, and its spaces are settled.
void RestoreArabicLetters(CRecognizerTextLine& line);

} // namespace Kestrel
