// A stroke of a character measured as a bent band. It is cut out of the cell along a stretch of contour on one of its
// sides, as far as the contours that face that stretch.
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Images/Contours/MultipleContourParts.h"

namespace Kestrel {

struct CImageArc {
    static constexpr double NotMeasured = -1;

    // Directions are those of travel from the arc's first pixel to its second.
    struct CCourse {
        double length = NotMeasured;
        // Not measured when the course does not turn.
        double radius = NotMeasured;
        int firstDirection = 0;
        int secondDirection = 0;
        int turn = 0;
    };
    struct CSide : CCourse {
        Vsk::CPtr<CSingleContourPart> part;
    };

    CImageArc() = default;
    CImageArc(const CRecognizerImage& cell, const CSingleContourPart& part, const CMultipleContourParts& bounds);
    // Bounded by the rest of the part's contour and by its holes.
    CImageArc(const CRecognizerImage& cell, const CSingleContourPart& part);

    bool IsEmpty() const { return !image; }

    // From the pixels of the part to the nearest bound: the root of the mean square, and the greatest.
    double clearance = NotMeasured;
    double greatestClearance = NotMeasured;
    // On the outline of the stroke, nearest to the start and to the end of the part.
    CContourPixel firstPixel;
    CContourPixel secondPixel;
    CSide shortSide;
    CSide longSide;
    CCourse mean;
    // Both sides are long enough to have directions, turns and radii.
    bool isValid = false;
    // The cell cut to the stroke; null for an empty arc.
    Vsk::CPtr<CRecognizerImage> image;
};

} // namespace Kestrel
