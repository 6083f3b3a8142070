// In monospaced print a narrow letter has so much white around it that words fall apart. There the cells decide.
#pragma once

#include "Context/Spaces/SpaceGap.h"

namespace Kestrel {

// Joins the words that have no empty cell between them. Returns whether the whole line agrees with a fixed pitch; if it
// does not, the joins made so far stay. `linePitch` is tried first and is replaced by the pitch found, or by -1.
bool CheckFixedPitchSpaces(std::span<CSpaceGap> gaps, int xHeight, Vsk::rational& linePitch);

} // namespace Kestrel
