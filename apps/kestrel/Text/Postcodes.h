// British postcodes. In "OX16 5TH" the place of a character tells whether it is a letter or a figure.
#pragma once

#include "Text/TextParts.h"

namespace Kestrel {

// Between two figures the library may lose the space, which is restored.
void TellPostcodes(CWords& words, int xHeight);

} // namespace Kestrel
