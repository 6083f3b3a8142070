// Finds and removes what text is printed on in a bilevel line image: a halftone screen, a shaded cell, a rain of
// specks.
#pragma once

#include "Images/LineImageInfo.h"
#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// From the top down. Empty for a clean line, at the cost of one look at its connected areas.
std::vector<CLineObject> FindTextureRegions(const CRLEImage& image, int resolution);

struct CSeparatedTexture {
    CRLEImage text;
    CRLEImage texture;
};

CSeparatedTexture RemoveTexture(const CRLEImage& image, const std::vector<CLineObject>& regions, int resolution);

// The text with the removed specks of `band` given back wherever they are so few that they may be punctuation.
CRLEImage RestoreSparseTexture(const CSeparatedTexture& separated, const std::vector<CLineObject>& regions,
                               const CRect& band);

} // namespace Kestrel
