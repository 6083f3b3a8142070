// The rows of dots that lead from the words of an index, a menu or a list of prices to their number.
#pragma once

#include "Layout/Ink/Blob.h"

#include <algorithm>

namespace Kestrel {

// Each takes part as one letter without ink, so that no white parts the number from its words.
std::vector<CBlob> FindLeaders(std::span<const CBlob> blobs, int letterSize);

inline bool IsLeader(const CBlob* letter)
{
    return letter->ink == 0;
}

inline bool HasLeader(const CBlobList& letters)
{
    return std::ranges::any_of(letters, IsLeader);
}

} // namespace Kestrel
