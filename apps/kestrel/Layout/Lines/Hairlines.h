// Joins the serifs and terminals whose hairlines the print or the scanner has lost to their letters again.
#pragma once

#include "Layout/Lines/ScanLine.h"

namespace Kestrel {

// Only those along the top of the small letters, where no mark has its place: loose, they read as a hyphen or an r.
void MendHairlines(CScanLine& line);

} // namespace Kestrel
