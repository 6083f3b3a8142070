// Turns the distances of true samples into the percentile table of a classifier.
#pragma once

#include "General/UniversalLearner.h"

namespace Kestrel {

CPercentileTable FitPercentiles(std::vector<int> distances, std::vector<CCurvePoint> qualityLine);

// The learnt patterns of some graphemes. A typical sample gets the given quality. Prints how the distances lie.
CUniversalPatternsWithPercentile Calibrate(const CGeneralSamples& samples, const CUniversalLearner& learner,
                                           const CGridSet& graphemes, int typicalQuality, const std::string& title);

} // namespace Kestrel
