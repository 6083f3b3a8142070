// Leads from a side of a black pixel to the contour that runs along it, so that a ray cast over the raster can
// continue along the contour that it hits.
#pragma once

#include "Images/Contours/ContourImage.h"

namespace Kestrel {

class CRasterToContourMap {
public:
    explicit CRasterToContourMap(const CContourImage& image);

    std::optional<CContourPosition> FindContourPixel(CImagePoint pixel, Step side) const;

private:
    struct CEdge {
        uint64_t key;
        CContourPosition position;
    };

    // Sorted by key.
    std::vector<CEdge> edges_;
};

} // namespace Kestrel
