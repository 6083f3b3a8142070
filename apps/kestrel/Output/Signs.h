// The signs of business print that the library lacks, or takes for others of their shape.
#pragma once

#include "Output/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <optional>
#include <span>

namespace Kestrel {

// The width of the page's full stops, in heights of the small letters.
std::optional<double> MeasureFullStops(std::span<CPageBlock> blocks);

// Restores · × − № º ² ³, the bracket of "[1]" and postcodes in a line.
void TellSigns(CWords& words, int xHeight, std::optional<double> fullStop);

} // namespace Kestrel
