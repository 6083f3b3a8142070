// Learns the neighbour bases, which lead the recognizers of a CJK store from a near miss to the right grapheme.
#pragma once

#include "General/RasterLearner.h"
#include "General/UniversalLearner.h"
#include "Patterns/General/PatternsNeighbours.h"

namespace Kestrel {

// A grapheme is the neighbour of a pattern if its samples are often about as near to that as to their own, and its
// distance is the least that they have to it.
CPatternsNeighbours LearnNeighbours(const CGeneralSamples& samples, const CUniversalLearner& learner);
CPatternsNeighbours LearnRasterNeighbours(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                          const CRasterLearner& learner, const CGridSet& graphemes,
                                          const CRasterScale& scale);

} // namespace Kestrel
