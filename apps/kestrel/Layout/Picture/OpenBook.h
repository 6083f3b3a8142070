// A picture of an open book shows two pages, or one and a strip of the other.
#pragma once

#include "Layout/Pix.h"

#include <vector>

namespace Kestrel {

struct CBookPage {
    // Gray. What lies around the page has the shade of its paper.
    CPix picture;
    CPoint corner; // in the picture of the book
};

// From left to right; none unless the picture shows the fold between two pages. Of a page that is mostly cut off,
// nothing is wanted.
std::vector<CBookPage> FindBookPages(PIX* picture);

} // namespace Kestrel
