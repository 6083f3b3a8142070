// Print that was copied in black and white again and again: its letters are ragged, and strewn with specks.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// The picture in black and white, with smooth strokes and without the specks.
CPix SmoothRaggedPrint(PIX* picture);

} // namespace Kestrel
