// A glyph as a dot-matrix printer strikes it.
#pragma once

#include "Rendering/Outline.h"

namespace Kestrel {

// A glyph that was designed on a coarse grid keeps its grid, as the draft faces of 9-pin printers do; any other is
// set on the grid of a 24-pin head. Dots are `dotSize` grid steps across, so they touch from 1 on.
COutline ToDotMatrix(const COutline& glyph, float dotSize);

} // namespace Kestrel
