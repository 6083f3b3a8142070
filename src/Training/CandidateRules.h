// Which of the cells that start at one cut is shown first to the person who teaches, and whether any need be.
#pragma once

#include "Lines/Graph/ImageRecognizer.h"

#include <span>

namespace Kestrel {

using CCandidates = std::span<const CImageRecognizer* const>;

// There must be one.
const CImageRecognizer& ChooseBestCandidate(CCandidates candidates);
bool IsTrainingNeeded(CCandidates candidates);

} // namespace Kestrel
