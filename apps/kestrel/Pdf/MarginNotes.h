// Notes in the margin beside justified text, whose lines may be level with those of the text.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// Whether the string is one, rather than a cell of the row that the line before it begins. The other strings of the
// page show where the text ends.
bool IsMarginNote(const CLayerLine& string, const CLayerLine& before, std::span<const CLayerLine> strings);

// Puts notes that were painted within the text behind it.
void PlaceMarginNotes(std::span<CLayerLine> lines);

} // namespace Kestrel
