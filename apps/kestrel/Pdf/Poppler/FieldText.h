// What somebody has filled into a form is painted after the whole page.
#pragma once

#include <Kestrel/TextLayer.h>

namespace Kestrel {

// Moves the runs of a field, which begin there, to the text that they belong to. Those of the page itself have a lower
// paint order than all fields.
void PlaceFieldText(std::vector<CLayerRun>& runs, size_t first, int paintOrderOfPage);

} // namespace Kestrel
