// A line's image as seen column by column.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// Every profile has an entry for each column and one more; all entries of an empty column are 0.
struct CColumnProfiles {
    int width = 0;
    int height = 0;
    std::vector<int> ink;     // black pixels
    std::vector<int> upper;   // rows from the top of the ink to the bottom of the image
    std::vector<int> lower;   // rows from the top of the image to the bottom of the ink
    std::vector<int> strokes; // vertical runs

    explicit CColumnProfiles(const CRLEImage& image);

    // The rows from the top of a column's ink to its bottom.
    int InkSpan(int x) const { return upper[x] + lower[x] - height; }
};

// Levels the peaks of a profile that are narrower than about `scale`, a power of two. Valleys stay.
void FlattenPeaks(std::span<int> profile, int scale);

} // namespace Kestrel
