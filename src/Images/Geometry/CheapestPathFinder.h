// Finds the cheapest left-to-right cut through a rectangle of a bilevel image. The cut runs over the pixel corners and
// pays for the ink that it parts and for straying from a preferred row. To cut from top to bottom, transpose the image.
#pragma once

#include "Images/Rle/RLEImage.h"

#include <vector>

namespace Kestrel {

// Rows are those of the image; row y lies between the pixel rows y - 1 and y.
struct CCheapestPathRequest {
    CRect rect;
    int middleRow = 0;
    // The cut begins and ends within these rows, both included.
    int lowestEndRow = 0;
    int highestEndRow = 0;
};

// A step at the distance d from the middle row costs distance * d, and through ink also ink + distanceInk * d.
struct CCheapestPathCosts {
    int distance = 0;
    int ink = 0;
    int distanceInk = 0;
};

// For each pixel column of the rectangle, the first row below the cut.
std::vector<int> FindCheapestPath(const CRLEImage& image, const CCheapestPathRequest& request,
                                  const CCheapestPathCosts& costs);

} // namespace Kestrel
