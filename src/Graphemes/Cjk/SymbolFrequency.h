// How common Chinese characters and Hangul syllables are, in classes of a tenth of a power of ten.
#pragma once

#include "Graphemes/Graphemes.h"

namespace Kestrel {

// 0 for a share of 1, and larger the rarer, up to 254.
int FrequencyToClass(double share);
// Nothing for a grapheme that was never counted.
std::optional<int> GetFrequencyClass(GridId grid);

// Positive when the first of two Korean graphemes is far rarer than the second, negative when it is far commoner.
int PenaltyForKoreanPair(GridId first, GridId second);

} // namespace Kestrel
