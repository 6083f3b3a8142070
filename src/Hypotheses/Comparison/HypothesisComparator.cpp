/*
 * Adds up signed criteria for a candidate against the current best, unless a fatal fault settles
 * the matter first.
 */
#include "Hypotheses/Comparison/HypothesisComparator.h"

#include "Hypotheses/Comparison/Criteria.h"

namespace Kestrel {

int CompareEstimates(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best)
{
    const int verdict = CompareFatalFaults(candidate, best);
    return verdict != 0 ? verdict : CompareWholes(candidate, best);
}

int CompareHypotheses(const CFragmentHypothesis& candidate, const CFragmentHypothesis& best)
{
    // Returning here keeps a fatal fault from being outweighed by the sum, and spares collecting
    // and aligning the words.
    if (const int verdict = CompareFatalFaults(candidate, best); verdict != 0)
        return verdict;
    int sum = CompareWholes(candidate, best);
    const std::vector<CSegment> segments = AlignWords(candidate.CollectWords(), best.CollectWords());
    for (const CDivision& division : FindDivisions(segments))
        sum += CompareDivision(division);
    for (const CSegment& difference : FindDifferences(segments))
        sum += CompareDifference(difference, candidate, best);
    return sum;
}

} // namespace Kestrel
