// Tells whether a CJK character stands upright, by reading it turned as the characters that it may then be.
#pragma once

#include "Graphemes/Results/RecResult.h"

#include <Kestrel/RecognizerParams.h>

namespace Kestrel {

class CEuropeanAndCjkUnifiedPatterns;
class CRecognizerImage;

// The variants are those of the cell as it stands, best first.
CharacterOrientation DetectCjkRotation(const CRecResult& variants, const CRecognizerImage& cell,
                                       const CEuropeanAndCjkUnifiedPatterns& store);

} // namespace Kestrel
