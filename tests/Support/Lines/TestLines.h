// Lines made of pictures, and a picture made of a line to look at when one is read wrongly.
#pragma once

#include "Graphemes/Languages/ActiveParams.h"
#include "Images/Gray/GrayImage.h"
#include "Lines/LineFactory.h"

namespace Kestrel {

// While it lives, default parameters with the alphabet of all graphemes are current.
struct CDefaultParams : CActiveParams {
    CDefaultParams() { alphabet.AddAllValid(); }

    Vsk::CScopedCurrent<CActiveParams> scope{ *this };
};

// As the page driver makes it: cleaned by the line filter, at 300 dpi.
Vsk::CPtr<CLine> MakeLine(const CRLEImage& image, int baseLine, int xHeight, TextTypes textType = {});

// Three times enlarged: guide rows in cyan, pieces on yellow, proposed cuts in red, and the boxes of the cells of a
// path, given in the line's image, in green. Write it with DumpImage.
CColorImage DrawLine(const CLine& line, std::span<const CRect> path = {});

} // namespace Kestrel
