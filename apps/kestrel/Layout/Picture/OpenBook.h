// A picture of an open book shows two pages, or one and a strip of the other.
#pragma once

#include "Layout/Pix.h"

#include <vector>

namespace Kestrel {

struct CBookPage {
    // Gray. What lies around the page has the shade of its paper.
    CPix picture;
    CPoint corner; // in the picture of the book
    bool isHeadline = false;
};

// From left to right, without one that is mostly cut off, after the headline over both. A picture without the fold
// between two pages is left whole.
std::vector<CBookPage> FindBookPages(PIX* picture);

} // namespace Kestrel
