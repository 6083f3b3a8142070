// Groups vectors that lie near each other (k-means).
#pragma once

#include "Rendering/Random.h"

#include <span>
#include <vector>

namespace Kestrel {

// The indices of the members of each cluster. Clusters that end up with hardly any members are left out.
std::vector<std::vector<size_t>> FindClusters(std::span<const std::span<const uint8_t>> vectors, size_t count,
                                              CRandom& random);

} // namespace Kestrel
