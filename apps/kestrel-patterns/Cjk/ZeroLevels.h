// Learns the zero levels of a CJK store. The scan gives up after a few hundred graphemes, so a cell in any face must
// bring its own grapheme that far to the front.
#pragma once

#include "Cjk/Stores/ZeroLevel.h"
#include "General/FeatureStatistics.h"

namespace Kestrel {

struct CZeroLevelSize {
    // For each zero level.
    int patternCount;
    // In how many lists of each zero level a grapheme of frequency 1 stands.
    float votesPerGrapheme;
    int candidateLimit;
};

CZeroLevelArray LearnZeroLevels(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                const CGridSet& graphemes, const CZeroLevelSize& size);

} // namespace Kestrel
