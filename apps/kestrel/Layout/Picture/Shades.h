// Gray pictures: paper of any shade under any light, with print that is black in one place and faded in the next.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// Whether an 8-bit picture has more than two shades.
bool HasShades(const CPix& gray);

// The picture with its paper white and its ink black everywhere. Light print on a dark ground is inverted. Print of the
// other side is bleached, unless stems that are hairlines would look like it.
CPix EvenOut(const CPix& gray, bool hasHairlineStems);

// Takes out the blur of a camera or a coarse scan.
CPix Sharpen(const CPix& gray);

// For an evened picture: the shade of the fainter of its strokes.
int FindFaintStroke(const CPix& even);

} // namespace Kestrel
