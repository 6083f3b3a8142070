// Fractions within a line of text, whose numbers stand over and under a bar.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// The lines among them that may be bars of fractions, from top to bottom.
std::vector<CRect> FindBars(std::span<const CRect> rulings, std::span<const CLayerDrawing> paths);

// Joins the numbers over and under each bar to the text that stands beside the bar.
void JoinFractions(std::vector<CLayerLine>& parts, std::span<const CRect> bars);

// Puts the denominator of each fraction behind its numerator, and marks where the two begin.
void OrderFractions(CLayerLine& line, std::span<const CRect> bars);

} // namespace Kestrel
