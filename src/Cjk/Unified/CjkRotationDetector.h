// Tells whether a CJK character stands upright, by reading it turned as the characters that it may then be.
#pragma once

#include "Graphemes/Results/RecResult.h"

#include <Kestrel/RecognizerParams.h>

namespace Kestrel {

class CEuropeanAndCjkUnifiedPatterns;
class COmnifontPatterns;
class CRecognizerImage;

// The variants are those of the cell as it stands, best first. A European letter is no evidence, as many look like
// another when they are turned.
CharacterOrientation DetectCjkRotation(const CRecResult& variants, const CRecognizerImage& cell,
                                       const CEuropeanAndCjkUnifiedPatterns& store, const COmnifontPatterns& letters);

} // namespace Kestrel
