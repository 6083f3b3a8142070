// Sorts what an underline remover erased into underlines, thin lines and strike-throughs, and drops the scraps.
#pragma once

#include "Lines/Line.h"
#include "Lines/Underlines/UnderlineRemover.h"

namespace Kestrel {

// The line was made of the remover's image. The stroke width is that of the text.
CErasedRules RecordErasedRules(const CUnderlineRemover& remover, const CLine& line, Vsk::rational strokeWidth);

} // namespace Kestrel
