// The signs of business print that the library lacks, or takes for others of their shape.
#pragma once

#include "Output/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <optional>
#include <span>

namespace Kestrel {

// The width of the page's full stops, in heights of the small letters.
std::optional<double> MeasureFullStops(std::span<CPageBlock> blocks);

// How far below the base line a mark must reach to be a comma, in heights of the small letters.
double MeasureCommas(std::span<CPageBlock> blocks);

// Restores · × − № º ² ³, the l of litres and the commas of small print.
void TellSigns(CWords& words, int xHeight, std::optional<double> fullStop, double leastCommaDepth);

} // namespace Kestrel
