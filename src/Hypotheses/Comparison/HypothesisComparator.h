// Decides which of two hypotheses over the same pieces reads them better. Both functions answer from the candidate's
// point of view: above 0 it wins, and on a tie the current best stays.
#pragma once

namespace Kestrel {

class CFragmentHypothesis;

// By their estimates, and by the words and letters in which they differ.
int CompareHypotheses(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best);

// By their estimates alone, so neither needs its words any more.
int CompareEstimates(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best);

} // namespace Kestrel
