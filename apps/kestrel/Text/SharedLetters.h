// Short words of letters that Latin, Greek and Cyrillic share. Their shape does not tell the script.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// On a line of Greek or Cyrillic with Latin words in it, gives "a", "To", "C" or "X-200" the script of the words around
// it.
void SettleSharedLetters(CRecognizerTextLine& line);

} // namespace Kestrel
