// Some programs paint a page from top to bottom, whatever its columns. Each line is then followed by its neighbour.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

void PartWovenColumns(std::span<CLayerLine> lines);

} // namespace Kestrel
