// Parts of a line that were painted apart from it. Browsers paint what floats beside a text before all of it, and what
// is placed by its coordinates after it.
#pragma once

#include "Pdf/LayerLines.h"

namespace Kestrel {

void JoinStrayParts(std::vector<CLayerLine>& lines);

} // namespace Kestrel
