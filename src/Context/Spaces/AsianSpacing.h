// The scripts in which spaces are rare, so that it takes a wide gap to make one.
#pragma once

#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

// Joins Thai and Korean letters unless their gap stands out among those of the line. The gaps are not closed by it: the
// later passes may still decide otherwise.
void DecideThaiKoreanGaps(std::vector<CSpaceGap> gaps, int xHeight);
// A syllable stands in the middle of a square, so a space beside it is the white that its square does not account for.
void DecideHangulGaps(std::span<CSpaceGap> gaps);
// Joins Chinese and Japanese characters, and what stands between them, up to a width that depends on their classes.
void ApplyClassPairRules(std::span<CSpaceGap> gaps, int xHeight);

} // namespace Kestrel
