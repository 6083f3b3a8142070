// The marks of Chinese, Japanese and Korean print that differ from European ones only by their place and their
// neighbours.
#pragma once

#include <Kestrel/RecognizedText.h>

namespace Kestrel {

// False for a line without any character of these scripts, which is left as it is.
bool RefineIdeographMarks(CRecognizerTextLine& line, bool isColumn);

// A word in katakana may break before the mark that prolongs a vowel, which then looks like the ideograph for one.
void JoinBrokenKatakana(const CRecognizerTextLine& before, CRecognizerTextLine& line);

} // namespace Kestrel
