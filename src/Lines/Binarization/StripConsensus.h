// The plain cells of a strip agree on what its paper and its ink look like; the other cells are held to that.
#pragma once

#include "Lines/Binarization/StripCell.h"

namespace Kestrel {

// Moves the thresholds of a cell that takes the strip's ink for background, or its background for ink.
void AlignWithStripConsensus(std::span<CStripCell> cells);

} // namespace Kestrel
