// Learns the second level: a linear rule for each of the pairs of graphemes that the patterns confuse most. Unlike a
// pattern, which weighs each feature alone, a rule knows which features vary together from face to face.
#pragma once

#include "General/UniversalLearner.h"
#include "Patterns/SecondLevel/SecondLevelPatterns.h"

namespace Kestrel {

// Where a CJK rule looks for a root: at the left of the cell, up to the gap that follows.
CDFeature MakeRootFeature(GridId root);

struct CSecondLevelDesign {
    // Of the features that the samples have.
    CFeatureDescriptor selector;
    CGridSet simple;
    // Those that the part patterns know.
    CGridSet roots;
    size_t ruleCount = 0;
    // What a rule adds for the grapheme whose patterns are half as far away.
    float distanceMargin = 0;
};

CSecondLevelData LearnSecondLevel(const CGeneralSamples& samples, const CUniversalLearner& learner,
                                  const CSecondLevelDesign& design);

} // namespace Kestrel
