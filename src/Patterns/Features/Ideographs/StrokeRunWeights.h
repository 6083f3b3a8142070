// Estimates the width of a character's strokes from its runs: short ones count fully, longer ones less and less.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

class CStrokeRunWeights {
public:
    // Lengths are in such parts of a pixel.
    static constexpr int Unit = 32;

    explicit CStrokeRunWeights(int characterSize);

    void AddRun(int length);
    void AddRuns(const CRLEImage& image);
    int GetStrokeWidth() const;

private:
    int lowerLimit_;
    int upperLimit_;
    // In a large character a run of one pixel is a ragged edge.
    int pixelWeight_;
    int weightSum_ = 0;
    int meanSum_ = 0;
};

} // namespace Kestrel
