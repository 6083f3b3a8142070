// Notes in the margin beside justified text, whose lines may be level with those of the text.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// Whether the text, which is one of the lines, reaches to the edge of its paragraph, so that what stands beside it is a
// note.
bool EndsAtMargin(std::span<const CLayerLine> lines, const CLayerLine& text);

// Whether the text goes on beside the second line of a note in the left margin, which were the last lines painted.
bool ResumesBesideNote(std::span<const CLayerLine> lines, const CLayerLine& next);

// Puts notes that were painted within the text behind it.
void PlaceMarginNotes(std::span<CLayerLine> lines);

} // namespace Kestrel
