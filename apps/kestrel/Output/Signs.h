// The signs of business print that the library lacks, or takes for others of their shape.
#pragma once

#include "Output/TextParts.h"

#include <Kestrel/PageBlock.h>

#include <optional>
#include <span>

namespace Kestrel {

// The width of the page's full stops, in heights of the small letters.
std::optional<double> MeasureFullStops(std::span<CPageBlock> blocks);

// Whether the page sets off thousands by commas, as in "1,234.56".
bool HasAmountWithComma(std::span<CPageBlock> blocks);

// How far below the base line a mark must reach to be a comma, in heights of the small letters.
double MeasureCommas(std::span<CPageBlock> blocks);

// No amount has two points, so the first of "1.234.56" is a comma that has lost its tail. Telephone numbers and
// addresses such as 192.168.10.1 keep theirs. The size is that of the figures.
void RestoreCommas(std::span<CTextCharacter* const> characters, int size);

// Restores · × − № º ² ³, the l of litres and the commas of small print.
void TellSigns(CWords& words, int xHeight, std::optional<double> fullStop, double leastCommaDepth);

} // namespace Kestrel
