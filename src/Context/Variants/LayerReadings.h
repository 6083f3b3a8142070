// What the context stage makes of the readings that are known for the glyphs of a text layer.
#pragma once

#include "Context/Variants/ContextVariant.h"

namespace Kestrel {

// Leaves each letter the characters that its glyph is known to be. False when that rules the reading out.
bool NarrowByTextLayer(CContextVariant& variant);

// The alternatives of a letter that its glyph has been read as.
std::u16string GetLayerConfirmedCharacters(const CContextVariant& variant, const CLetter& letter);

// For the cells that are read otherwise than their glyphs were before; 0 on a line without a text layer.
int GetTextLayerPenalty(const CContextVariant& variant);

} // namespace Kestrel
