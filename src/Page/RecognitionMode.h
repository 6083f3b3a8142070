// How the flags of a parameter set cut the work of the text recognizer short.
#pragma once

#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/RecognizerFlags.h"

namespace Kestrel {

// Keeps those of the current flags that no parameter decides.
RecognizerFlags GetRecognitionMode(RecognizerFlags current, const CActiveParams& active, bool hasGrayImage);

} // namespace Kestrel
