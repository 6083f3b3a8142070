// Estimates of how thick the strokes of a bilevel image are.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

struct CStrokeThickness {
    double thickness = 0;
    int blackPixels = 0;
};

// The width of the one rectangle that has the area and the outline length of all the ink.
CStrokeThickness EstimateStrokeThickness(const CRLEImage& image);

struct CDominantRunLength {
    Vsk::rational length;
    bool hasEnoughRuns = false;
};

// The most common length of the horizontal runs that are shorter than two thirds of the x-height.
CDominantRunLength EstimateDominantRunLength(const CRLEImage& image, int xHeight);

} // namespace Kestrel
