// The paths of a page: rulings, or drawings that may be letters.
#pragma once

#include <Kestrel/Rect.h>

#include <vector>

class GfxState;

namespace Kestrel {

struct COutline {
    CRect bounds;
    // Of each stroke that the path is made of.
    std::vector<CRect> parts;
    bool hasCurves = false;
    bool isRectangle = false;
    // All its lines run along the sides of the page.
    bool isSquare = true;
};

// Of the current path.
COutline MeasurePath(GfxState& state);

enum class Painting { Stroke, Fill };

// The current path, if it is made of nothing but lines along the sides of the page and frames, as of a table, a box to
// be ticked or an underline. A short dash may be a sign.
std::vector<CRect> FindRulings(GfxState& state, Painting painting);

} // namespace Kestrel
