// Finds the straight stroke of a cell that passes through a point in a rough direction.
#pragma once

#include "Images/Strokes/ImageStick.h"

#include <optional>

namespace Kestrel {

struct CStickRequest {
    CImagePoint startPoint;
    int direction = 0;
    // When above 0, the best direction within about this many degrees is taken instead.
    int searchRange = 0;
    // These replace the fitted sizes.
    std::optional<double> fixedWidth{};
    std::optional<double> fixedLength{};
    // The stick must cover the start point, and the search begins a pixel to its better side.
    bool sideShift = true;
    // The start point must lie at an end of the stick.
    bool startAtEnd = false;
    // Three quarters of the stick must be black.
    bool strictDensity = false;
    // Scripts may set it; nothing depends on it.
    bool keepFlag = false;
    // The stroke ends where its profile falls below this share of the peak: across it, and along it.
    double crossRatio = 0.66;
    double extentRatio = 0.25;
};

// A request that a script shares and adjusts.
struct CStickExtractionParams : Vsk::IObject, CStickRequest {
    CStickExtractionParams(CImagePoint start, int angle) : CStickRequest{ .startPoint = start, .direction = angle } {}
};

// Undefined, with an empty image, when there is no such stroke. An oblique stick is fitted in a sheared copy of the
// cell, so its sizes are those along the rows and columns, and its angle is the one of -45..135 on the same line.
CImageStick ExtractStick(const CRecognizerImage& cell, const CStickRequest& request);

} // namespace Kestrel
