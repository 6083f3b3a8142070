// Divides a page at its gutters and puts the parts in reading order.
#pragma once

#include "Layout/Ink/Chain.h"

namespace Kestrel {

// Rules take part as chains without letters: no column runs on across one.
// The letters of each part that reads from top to bottom. Lists and tables stay whole: they read row by row.
std::vector<CBlobList> DivideIntoColumns(std::span<const CChain> chains, int letterSize,
                                         std::span<const CRect> pictures = {}, std::span<const CRect> frames = {});

} // namespace Kestrel
