// Fits a vertical or a horizontal stick to the ink around a point, from the profiles of the runs along and across it.
#pragma once

#include "Images/Strokes/StickExtractor.h"

namespace Kestrel {

// The rectangle alone, without an image or measured widths; undefined when no try looks like a stroke. The cell must
// not be empty, and the direction must be a multiple of 90 degrees.
CImageStick FitAxisStick(const CRecognizerImage& cell, const CStickRequest& request);

// Between the centres of the corner pixels.
inline int GetDiagonal(const CRecognizerImage& cell)
{
    return GetVectorLength(CImageVector{ cell.Rect().Width() - 1, cell.Rect().Height() - 1 });
}

} // namespace Kestrel
