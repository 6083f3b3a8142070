// The other ways to read a piece of a CJK line: as European text, sheared upright, or from a darker binarization.
#pragma once

#include "Hypotheses/Driver/CreationRules.h"

namespace Kestrel {

class CCjkLineAdmixture;

// Null when the kind is not worth making. The admixture is that of the first piece's line.
std::unique_ptr<CComplexHypothesis> CreateCjkHypothesis(HypothesisKind kind, const CStep& step,
                                                        const CCjkLineAdmixture& line);

} // namespace Kestrel
