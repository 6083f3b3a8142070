// From the image of a line as it was cut out of its block to the line that the text recognizer reads.
#pragma once

#include "Lines/Line.h"
#include "Page/Blocks/BlockLayoutOptimizer.h"

namespace Kestrel {

// `lineIndex` counts on the page from 0, and `previousLineNumber` is that of the last line that had any content.
// The parameter set of the line's block is current.
Vsk::CPtr<CLine> BuildLine(const Vsk::CPtr<CTopLevelLineImage>& image, const CBlockLayoutOptimizer& layout,
                           int lineIndex, int previousLineNumber);

} // namespace Kestrel
