// Some fonts give a ligature such as Th the code of one of its letters, or a capital that of the small letter.
#pragma once

#include <Kestrel/TextLayer.h>

namespace Kestrel {

// Takes such codes away. The glyph that a code belongs to is the narrowest of those that have it.
void DropSharedCodes(CTextLayer& layer);

} // namespace Kestrel
