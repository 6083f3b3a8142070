// The letters that look like two others side by side. The difference pattern that tells the one from the two is filed
// under a pair of graphemes that stand for no character, such as "merge_r_n" and "merge_m".
#pragma once

#include "Graphemes/Graphemes.h"

#include <span>

namespace Kestrel {

struct CLinearDivision {
    GridId left;
    GridId right;
    GridId whole;
    GridId mergeOfParts;
    GridId mergeOfWhole;
};

std::span<const CLinearDivision> GetLinearDivisions();

} // namespace Kestrel
