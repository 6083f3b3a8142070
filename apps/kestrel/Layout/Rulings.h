// Frames and the grids of tables.
#pragma once

#include "Layout/Blob.h"

namespace Kestrel {

// Replaces each by the letters that touch it. The new blobs are not levelled.
void DissolveRulings(std::vector<CBlob>& blobs, int letterSize);

// Drops rules of dots or dashes, and those that faded print has broken up. Leaders and dashes within a line stay.
void RemoveBrokenRules(std::vector<CBlob>& blobs, int letterSize);

} // namespace Kestrel
