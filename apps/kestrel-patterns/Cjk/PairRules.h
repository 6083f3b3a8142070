// Learns the second level: a linear rule for each of the pairs of graphemes that the patterns confuse most. Unlike a
// pattern, which weighs each feature alone, a rule knows which features vary together from face to face.
#pragma once

#include "General/UniversalLearner.h"
#include "Patterns/SecondLevel/SecondLevelPatterns.h"

namespace Kestrel {

// Where a CJK rule looks for a root: at the left of the cell, up to the gap that follows.
CDFeature MakeRootFeature(GridId root);

// The samples must have the features of the selector. `simple` are the graphemes of the simple level, and `roots` those
// of the part patterns.
CSecondLevelData LearnSecondLevel(const CGeneralSamples& samples, const CUniversalLearner& learner,
                                  const CFeatureDescriptor& selector, const CGridSet& simple, const CGridSet& roots,
                                  size_t ruleCount);

} // namespace Kestrel
