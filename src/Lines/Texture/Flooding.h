// Porous print and letters made of dots have many concave corners for little black. Flooding makes them solid.
#pragma once

#include "Images/Rle/RLEImage.h"

namespace Kestrel {

enum class Porosity { Solid, Doubtful, Porous };

// `pixelSize` is how many pixels of the image one pixel of the page takes. Less is needed of print that is known to
// come from a dot-matrix printer.
Porosity ClassifyPorosity(const CRLEImage& image, int xHeight, Vsk::rational pixelSize, bool isDotMatrix);

struct CFloodedImage {
    CRLEImage image;
    // How far the strokes grew to the right and down, and so how far the base line has moved.
    int amount = 0;
};

// The image keeps its size.
CFloodedImage Flood(const CRLEImage& image, Vsk::rational pixelSize);

} // namespace Kestrel
