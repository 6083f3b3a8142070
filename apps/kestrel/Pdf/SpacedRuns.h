// The words of the lines of a text layer, told by the white between their glyphs. Many programs write no spaces, and
// those that do may give them any code.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// The columns at which a side of a cell or of a box to be ticked crosses the line, in order.
std::vector<int> FindUprights(const CLayerLine& line, std::span<const CRect> rulings);
bool HasUpright(const std::vector<int>& uprights, int left, int right);

// For all lines of a page, since it matters whether any of them has spaces.
void MeasureLetterSpacing(std::span<CLayerLine> lines);

// Appends the runs of a line, with a space of the given font wherever a gap or a ruling parts two words.
void AppendSpacedRuns(const CLayerLine& line, std::span<const CRect> rulings, int spaceFont,
                      std::vector<CLayerRun>& runs);

} // namespace Kestrel
