// Tells from the ranked variants of a cell in which script it is written.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Lines/CjkLineComposition.h"

namespace Kestrel {

class CRecognizerImage;
class CSecondLevelPatterns;

EuropeanOrCjk DetectEuropeanOrCjk(const CRecResult& variants, const CSecondLevelPatterns& patterns,
                                  const CRecognizerImage& cell);

} // namespace Kestrel
