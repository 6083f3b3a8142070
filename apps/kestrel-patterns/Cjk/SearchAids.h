// Learns what lets the recognizers of a CJK store compare only a few of its patterns: zero levels and neighbour bases.
#pragma once

#include "Cjk/Stores/ZeroLevel.h"
#include "General/RasterLearner.h"
#include "General/UniversalLearner.h"

namespace Kestrel {

struct CZeroLevelSize {
    // For each zero level.
    size_t patternCount;
    // In how many lists of each zero level a grapheme stands.
    size_t votesPerGrapheme;
    int candidateLimit;
};

CZeroLevelArray LearnZeroLevels(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                const CGridSet& graphemes, const CZeroLevelSize& size);

// A grapheme is the neighbour of a pattern if its samples are often about as near to that as to their own, and its
// distance is the least that they have to it.
CPatternsNeighbours LearnNeighbours(const CGeneralSamples& samples, const CUniversalLearner& learner);
CPatternsNeighbours LearnRasterNeighbours(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                          const CRasterLearner& learner, const CGridSet& graphemes);

} // namespace Kestrel
