// Says at which slants a piece is worth reading. A slant is in columns per row, positive for text that leans right.
#pragma once

#include "Context/Fragments/LeftContext.h"
#include "Lines/Graph/FragmentImageInfo.h"

namespace Kestrel {

struct CSlantEstimate {
    Vsk::rational measured;
    // The likeliest first; 0 stands for the upright reading. Never empty.
    std::vector<Vsk::rational> candidates;
};

CSlantEstimate EstimateSlant(const CFragmentImageInfo& piece, const CLeftContext& context);

// The mean shift of the edges of strokes from one row to the next.
Vsk::rational MeasureEdgeSlant(const CRLEImage& image);
// How much of the ink gathers in tall columns when the image is sheared upright from this slant.
int ScoreSlant(const CRLEImage& image, Vsk::rational slant, int xHeight);

} // namespace Kestrel
