// Fits the weights of a structural difference pattern to the features that its script has measured.
#pragma once

#include "Patterns/Structural/StructDiffPattern.h"

namespace Kestrel {

// A score of so much stands for odds of e to 1.
inline constexpr double ScorePerLogOdds = 20;

struct CMeasuredExample {
    std::span<const int> features;
    bool isFirstRight = false;
};

// A logistic regression. There must be examples, all with the same number of features.
CStructDiffWeights FitWeights(std::span<const CMeasuredExample> examples);

} // namespace Kestrel
