// Joins graded cells into rectangles of one texture.
#pragma once

#include "Lines/Texture/TextureCells.h"

namespace Kestrel {

// The cells come row by row. Certain screens and other textures form separate groups; weaker cells only ever join one.
std::vector<CTextureCell> GroupTextureCells(const std::vector<CTextureCell>& cells);

} // namespace Kestrel
