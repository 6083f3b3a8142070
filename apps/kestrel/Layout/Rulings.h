// Frames and the grids of tables.
#pragma once

#include "Layout/Blob.h"

namespace Kestrel {

// Replaces each by the letters that touch it. The new blobs are not levelled.
void DissolveRulings(std::vector<CBlob>& blobs, int letterSize);

} // namespace Kestrel
