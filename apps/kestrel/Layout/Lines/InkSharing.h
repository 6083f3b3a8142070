// Gives every line the ink that is its own: letters, dots, accents, punctuation and its drop capital.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// Letters that touch a neighbouring line are cut apart. What lies in no line is left out.
void ShareInk(std::span<const CBlob> blobs, std::span<CScanLine* const> lines);

} // namespace Kestrel
