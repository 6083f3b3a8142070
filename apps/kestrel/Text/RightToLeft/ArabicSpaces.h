// Spaces in Arabic. Many letters do not join the next one, and without a dictionary the library takes the white behind
// them for a space.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// Goes by how the white between the letters of the line falls into narrow and wide. The line is still as it is printed.
void SettleArabicSpaces(CRecognizerTextLine& line);

} // namespace Kestrel
