// Traces the contours of a run-length image and finds how they nest, in time linear in the runs and the steps.
// Black pixels that touch at a corner share an outline; white ones that do so belong to different holes.
#pragma once

#include "Images/Contours/Contour.h"

#include <vector>

namespace Kestrel {

class CRLEImage;

struct CTracedContour {
    static constexpr int NoParent = -1;

    // An outline starts at the right end of its last lowest edge, a hole at the left end of it.
    CImagePoint start;
    int firstStep = 0;
    int stepCount = 0;
    int parent = NoParent;
    bool isHole = false;
};

struct CTracedContours {
    // By lowest row from the bottom up, then from right to left, which puts every parent before its children.
    std::vector<CTracedContour> contours;
    std::vector<Step> steps;
};

CTracedContours Contourize(const CRLEImage& image);

} // namespace Kestrel
