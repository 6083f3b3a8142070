// Decides by structural patterns whether a stretch of the line is one letter or two, such as "m" or "rn".
#pragma once

#include "Context/Variants/ContextVariant.h"

namespace Kestrel {

// Positive for the two letters, negative for the one, 0 for no opinion. The text type selects the patterns.
int EvaluateStructLinearDivision(const CLetter& left, const CLetter& right, const CLetter& whole, TextTypes textType);

// Whether a cell that begins in ink and reads as this grapheme may be a part of a letter that its own pattern cannot
// tell it from: either half of an "m" passes for an "r" or an "n".
bool IsMarkedSplitPart(const CImageRecognizer& cell, GridId grapheme);

} // namespace Kestrel
