// A piece of a line as another binarization of the same gray image shows it.
#pragma once

#include "Lines/Graph/FragmentImageInfo.h"

namespace Kestrel {

class CRebinarizedPiece {
public:
    // The source is the line's own top-level image, or the one of extended contrast.
    CRebinarizedPiece(const CFragmentImageInfo& piece, CTopLevelLineImage& source, int level);

    // Null when the piece lies outside the image, or the binarization has lost most of its ink.
    const CRLEImage& Image() const { return image_; }
    // Of the line, with the image's corner at the piece's left edge.
    const CLineParams& Params() const { return params_; }
    // The columns of the line's image that lie right of the piece.
    int RoomOnRight() const { return roomOnRight_; }

private:
    CRLEImage image_;
    CLineParams params_;
    int roomOnRight_ = 0;
};

// The power of two by which the line is larger than its top-level image.
int GetSourceScaleShift(const CLine& line);
// The piece's place in the top-level image, at the scale of the line.
CRect GetPieceRectInSource(const CFragmentImageInfo& piece);

} // namespace Kestrel
