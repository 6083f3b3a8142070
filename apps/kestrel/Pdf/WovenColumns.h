// Some programs paint a page from top to bottom, whatever its columns. Each line is then followed by its neighbour.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// The middle of the white between two columns that are painted so.
std::optional<int> FindWovenColumns(std::span<const CLayerLine> lines);

// Puts the lines of the left column before those of the right one, between the lines that run across both.
void PartColumns(std::span<CLayerLine> lines, int gutter);

} // namespace Kestrel
