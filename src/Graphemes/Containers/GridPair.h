// An unordered pair of graphemes, and the archive form of a set of them.
#pragma once

#include "Graphemes/Graphemes.h"

#include <algorithm>
#include <compare>
#include <set>

namespace Vsk {
class CArchive;
}

namespace Kestrel {

struct CGridPair {
    GridId first;  // the smaller id
    GridId second; // the larger id

    constexpr CGridPair(GridId one, GridId other) : first(std::min(one, other)), second(std::max(one, other)) {}

    auto operator<=>(const CGridPair&) const = default;
};

using CGridPairSet = std::set<CGridPair>;

CGridPairSet ReadGridPairSet(Vsk::CArchive& archive);
void WriteGridPairSet(Vsk::CArchive& archive, const CGridPairSet& pairs);

} // namespace Kestrel
