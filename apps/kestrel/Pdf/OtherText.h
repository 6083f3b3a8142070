// What may be text on a PDF page beside that of its layer: letters in pictures, and those that are drawn as outlines.
#pragma once

#include "Layout/Pix.h"

#include <Kestrel/TextLayer.h>

#include <span>

namespace Kestrel {

// The page without the text and without all drawings that are no letters. Null if nothing is left. The blocks are those
// of the text.
CPix FindOtherText(const CPix& page, std::span<const CPageBlock> blocks, std::span<const CLayerDrawing> pictures,
                   std::span<const CRect> outlines);

} // namespace Kestrel
