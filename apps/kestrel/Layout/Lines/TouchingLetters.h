// The shade at which a page is binarized favours its faint strokes. Heavy print spreads at it until letters touch.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// Takes the letters of a line at a darker shade of the gray scan if that parts many and breaks few. The threshold is
// the one by which its ink was found.
void PartTouchingLetters(CScanLine& line, const CPix& gray, int threshold);

} // namespace Kestrel
