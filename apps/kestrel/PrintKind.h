// What a kind of print implies about the text that is set in it.
#pragma once

#include <Kestrel/RecognizerParams.h>

namespace Kestrel {

// The faces that have only digits and a few signs replace the languages of the parameters by those.
void SetPrintKind(CRecognizerParams& params, TextStyle style);

} // namespace Kestrel
