// Tells dirt in the margins and the wide gaps of a line from small marks that belong to its text.
#pragma once

namespace Kestrel {

class CLineImageFilter;

// Whether the columns [first, last] of the cleaned line hold only specks that lie far from any letter and that are no
// row of dots.
bool AreDetachedSpecks(const CLineImageFilter& line, double strokeThickness, int first, int last);

} // namespace Kestrel
