// The confidence that a host gets for a character: one number from 0 to 100, whichever classifiers read the cell.
#pragma once

#include "Graphemes/Results/RecVariant.h"
#include <Kestrel/TextType.h>

#include <optional>

namespace Kestrel {

class CMetricImage;

struct CNormalizedWeight {
    std::optional<int> weight;
    // For each classifier that answered: the percent of true letters that it finds worse than this one.
    std::optional<int> raster;
    std::optional<int> omnifont;
    std::optional<int> contour;
};

// Uses the stores of the current patterns manager. With `fullRecognition`, and for a letter that was put together from
// pieces and that no classifier has seen whole, those that have not answered are asked now.
CNormalizedWeight CalculateNormalizedWeight(const CRecVariant& variant, const CMetricImage& image, TextTypes textType,
                                            bool fullRecognition);
// The setting "FullRecognitionForNormalizedWeights".
bool IsFullRecognitionForNormalizedWeights();

enum class CountComparison { FirstPrevails, SecondPrevails, Undecided };

// A vote that takes a clear majority, the clearer the more votes there are.
CountComparison CompareCountsWithMargin(int first, int second, int abstaining);

} // namespace Kestrel
