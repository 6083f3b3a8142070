// Tells the drawings of one character apart by looking at them, since a font does not say which it has.
#pragma once

#include "Recipe.h"

namespace Kestrel {

// `slant` is that of the glyph's typeface.
bool HasTrait(COutline glyph, float slant, GlyphTrait trait);

} // namespace Kestrel
