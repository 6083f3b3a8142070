// How unlikely it is that two letters touch where the cut between them goes. Two sticks that join at the top, say, are
// rather one "n".
#pragma once

#include "Graphemes/Graphemes.h"
#include "Lines/Cuts/CutLocation.h"

namespace Kestrel {

// `leftEnd` is the cut as the left cell sees it, `rightStart` as the right one does. 0 for two clean cuts.
int GetCutPenalty(GridId left, GridId right, CutLocation leftEnd, CutLocation rightStart);

} // namespace Kestrel
