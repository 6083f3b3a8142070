// The thresholds of one strip: a stretch of a gray line's columns that carries text.
#pragma once

#include "Lines/Binarization/Thresholds.h"

namespace Kestrel {

// The columns [start, end).
struct CStrip {
    int start = 0;
    int end = 0;

    int Width() const { return end - start; }
};

enum class BinarizationMode {
    // Cells consult their neighbours, and the image may be enhanced first.
    Full,
    // Every cell by itself, on the image as it is.
    Simple,
};

// Columns whose threshold lets in too much.
struct CDoubtfulColumns {
    // More than half of the cell is black, or its noise reaches from the paper to the ink.
    int overfilled = 0;
    // The threshold lies in the darkest noise.
    int noisy = 0;
};

// Writes the strip's columns of `rows`, and adds to `doubtful`.
void BinarizeStrip(const CGrayImage& image, CStrip strip, BinarizationMode mode, CThresholdRows& rows,
                   CDoubtfulColumns& doubtful);

} // namespace Kestrel
