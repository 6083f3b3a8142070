// Fractions within a line of text, whose numbers stand over and under a bar.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// The lines among them that may be bars of fractions.
std::vector<CRect> FindBars(std::span<const CRect> rulings, std::span<const CLayerDrawing> paths);

// Puts the denominator of each fraction behind its numerator, and marks where the two begin.
void OrderFractions(CLayerLine& line, std::span<const CRect> bars);

} // namespace Kestrel
