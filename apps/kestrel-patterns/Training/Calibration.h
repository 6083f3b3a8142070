// Turns how the samples lie into tables of a store: the limits of each grapheme's geometry, and the percentiles of its
// distances.
#pragma once

#include "Patterns/Stores/NormalizedWeightsTable.h"
#include "Training/PatternModel.h"

namespace Kestrel {

// For each grapheme, how far its samples are from its nearest pattern.
using CLetterDistances = std::map<GridId, std::vector<int>>;

void FitGeometry(CGeometryTable& table, const CGridSet& graphemes, std::span<const CSample> samples,
                 CCellGeometry CSample::*geometry);
void FitNormalizedWeights(CNormalizedWeights& weights, const CLetterDistances& distances);

} // namespace Kestrel
