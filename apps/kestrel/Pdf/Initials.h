// Large letters at the beginning of a text, which the next lines stand around.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

// Marks them, and puts each before its first line. Browsers draw them before all else.
void PlaceInitials(std::vector<CLayerLine>& lines);

} // namespace Kestrel
