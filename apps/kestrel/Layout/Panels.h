// Colored panels: the headings of tables and the bands of slides and leaflets.
#pragma once

#include "Layout/Pix.h"

namespace Kestrel {

// The picture with the print on such panels, light or dark, as black on white. Black panels are left as they are.
CPix FlattenPanels(const CPix& gray);

} // namespace Kestrel
