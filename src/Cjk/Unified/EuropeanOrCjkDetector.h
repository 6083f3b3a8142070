// Tells from the ranked variants of a cell in which script it is written.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Lines/CjkLineComposition.h"

namespace Kestrel {

class CPatternsWithSecondLevel;
class CRecognizerImage;

EuropeanOrCjk DetectEuropeanOrCjk(const CRecResult& variants, const CPatternsWithSecondLevel& store,
                                  const CRecognizerImage& cell);

} // namespace Kestrel
