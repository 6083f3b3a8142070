// The marks of Chinese, Japanese and Korean print that differ from European ones only by their place and their
// neighbours.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// False for a line without any character of these scripts, which is left as it is.
bool RefineIdeographMarks(CRecognizerTextLine& line, bool isColumn);

} // namespace Kestrel
