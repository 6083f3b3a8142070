// Finds the cheapest path through the cells of a word that reads as leading punctuation, letters and trailing
// punctuation. Its cost bounds what any word model can make of the word.
#pragma once

#include "Context/Variants/PhaseSets.h"

#include <optional>
#include <vector>

namespace Kestrel {

struct CPredictedPath {
    std::vector<CPathStep> steps;
    // Minus the cost of the steps.
    int quality = 0;
};

// Nothing when no path is made of allowed graphemes.
std::optional<CPredictedPath> PredictBestPath(const CContextFragment& fragment, const CGraphemeAlphabets& allowed);

} // namespace Kestrel
