// The fields of a form hold too little text for the usual statistics, so their gaps are judged by those of their kind.
#pragma once

#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

// Joins what is no further apart than most letters of a word.
void JoinNarrowGaps(std::span<CSpaceGap> gaps, int xHeight);
// Divides the gaps between digits into those within a group and those between groups.
void DecideDigitGroupGaps(std::span<CSpaceGap> gaps, int xHeight);

} // namespace Kestrel
