// Turns how the samples lie into the tables of a store: the limits of each grapheme's geometry, the confidence that a
// distance gets, and the percentiles of each grapheme's distances.
#pragma once

#include "Patterns/Stores/NormalizedWeightsTable.h"
#include "Patterns/Stores/StandardPatternsFile.h"
#include "Training/PatternModel.h"

namespace Kestrel {

// For each grapheme, how far its samples are from its nearest pattern.
using CLetterDistances = std::map<GridId, std::vector<int>>;

// The confidence at the distance that this share of the letters does not exceed.
struct CCalibrationPoint {
    float share;
    int confidence;
};

CGeometryTable FitGeometry(std::span<const CSample> samples, CCellGeometry CSample::*geometry);
// The points are followed by the distance of doubt, and by the limit at which the confidence is gone.
CConfidenceCurve FitConfidence(const CLetterDistances& distances, std::span<const CCalibrationPoint> points,
                               CCurvePoint doubt, int limit);
CNormalizedWeights FitNormalizedWeights(const CLetterDistances& distances);

} // namespace Kestrel
