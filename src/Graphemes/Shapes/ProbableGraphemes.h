// The graphemes that a structural pattern may name as what its own grapheme more probably is. The targets of one
// grapheme fall into groups of one bit each, so that a variant keeps its choice of them in a few bits.
#pragma once

#include "Graphemes/Containers/GridSet.h"

#include <optional>

namespace Kestrel {

// The groups of the targets in the set, with OtherGraphemesProbable when the set holds anything else.
std::uint8_t GetProbableGraphemeFlags(GridId grid, const CGridSet& graphemes);
CGridSet GetProbableGraphemes(GridId grid, std::uint8_t groups);
// Nothing unless the target is in one of the groups.
std::optional<int> GetProbableGraphemeWeight(GridId grid, GridId target, std::uint8_t groups);

inline bool IsProbableGrapheme(GridId grid, GridId target, std::uint8_t groups)
{
    return GetProbableGraphemeWeight(grid, target, groups).has_value();
}

} // namespace Kestrel
