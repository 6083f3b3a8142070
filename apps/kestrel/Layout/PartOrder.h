// The order in which the parts of a page are read, be it a scan or a PDF page.
#pragma once

#include <Kestrel/Rect.h>

#include <span>
#include <vector>

namespace Kestrel {

// The indices of the parts in reading order: that in which they were found, except that none comes before what stands
// over it.
std::vector<size_t> FindReadingOrder(std::span<const CRect> parts);

} // namespace Kestrel
