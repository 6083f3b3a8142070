// The lengths by which texture is told from text, at the resolution of an image.
#pragma once

#include "Images/Areas/ConnectedAreas.h"

#include <algorithm>

namespace Kestrel {

// The largest connected area that still counts as a grain of texture.
struct CGrainLimits {
    int weight = 0;
    int size = 0;

    bool Admits(const CConnectedArea& area) const { return area.pixels <= weight && area.Size() <= size; }
    CGrainLimits Times(int factor) const { return { factor * weight, factor * size }; }
};

struct CTextureScale {
    explicit CTextureScale(int resolution)
        : cellSize(std::max(72 * resolution / 300, 1)),
          closingDistance(4 * resolution / 300),
          shortLength(3 * resolution / 300),
          smallestLetter(20 * resolution / 300),
          speck{ 16 * resolution / 300, 5 * resolution / 300 }
    {
    }

    int cellSize;
    // The dilation under which a screen becomes solid black.
    int closingDistance;
    // Of the runs and gaps that a screen is made of.
    int shortLength;
    int smallestLetter;
    CGrainLimits speck;
};

} // namespace Kestrel
