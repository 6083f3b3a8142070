// Tells whether a page lies on its side or upside down, or is the back of the print. Much of it may look like words
// even so, and the proof is that it reads better when it is turned.
#pragma once

#include "Layout/PageLayout.h"

#include <functional>

namespace Kestrel {

// False for an empty back through which the print of the other side shows. Throws when the page lies wrongly. The
// layout is that of the picture, and has been read; if it was read well, nothing is tried. The function tells which
// share of a turned picture can be believed.
bool ShowsPrint(PIX* picture, const CPageLayout& layout, const std::function<double(PIX*)>& readSample);

} // namespace Kestrel
