// The criteria of the hypothesis comparator. Each function answers for its first side: positive favours that one.
#pragma once

#include "Hypotheses/Comparison/ReadingAlignment.h"

namespace Kestrel {

// A fault that decides by itself, or 0.
int CompareFatalFaults(const CFragmentHypothesis& a, const CFragmentHypothesis& b);
// The sum of the criteria on the hypotheses as wholes.
int CompareWholes(const CFragmentHypothesis& a, const CFragmentHypothesis& b);
// The sum of the criteria on how the same stretch was divided into words.
int CompareDivision(const CDivision& division);
// The sum of the criteria on a place where the two read different letters.
int CompareDifference(const CSegment& difference, const CFragmentHypothesis& a, const CFragmentHypothesis& b);

} // namespace Kestrel
