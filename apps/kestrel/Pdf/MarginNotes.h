// Notes in the margin beside justified text, whose lines may be level with those of the text.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// Whether the text, which is one of the lines, reaches to the edge of its paragraph, so that what stands beside it is a
// note.
bool EndsAtMargin(std::span<const CLayerLine> lines, const CLayerLine& text);

// Puts notes that were painted within the text behind it.
void PlaceMarginNotes(std::span<CLayerLine> lines);

} // namespace Kestrel
