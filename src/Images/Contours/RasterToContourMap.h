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
        CContourPosition position;
        int16_t column;
        Step side;
        int nextInRow;
    };
    static constexpr int NoEdge = -1;

    int top_;
    // The edges of each row are a linked list, which takes one pass to build and a few steps to search.
    std::vector<int> firstInRow_;
    std::vector<CEdge> edges_;
};

} // namespace Kestrel
