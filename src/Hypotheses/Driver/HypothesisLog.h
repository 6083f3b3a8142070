// With the setting EnableHypCompareLog, tells on standard error why each piece was read as it was.
#pragma once

#include "Hypotheses/FragmentHypothesis.h"

namespace Kestrel {

// `lead` is the comparator's verdict against the best so far; nothing for the first reading of a step.
void LogHypothesis(const CFragmentHypothesis& hypothesis, std::optional<int> lead);

} // namespace Kestrel
