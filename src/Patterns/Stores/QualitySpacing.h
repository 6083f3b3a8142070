// After variants have been put in a new order, their qualities must fall in that order too.
#pragma once

#include "Graphemes/Results/RecVariant.h"

#include <span>

namespace Kestrel {

struct CQualityGaps {
    // However clearly a variant was beaten.
    int widest;
    // Below one that passed it without a comparison.
    int passed;
};

// Makes the gaps between the qualities show the variants' pair margins, and gives the first variant `topQuality`.
void SpreadQualities(std::span<CRecVariant> variants, int topQuality, CQualityGaps gaps);

} // namespace Kestrel
