// Quarter turns of cells, for vertical text.
#pragma once

#include "Images/Cell/RecognizerImage.h"

namespace Kestrel {

enum class Rotation { Clockwise = 0, HalfTurn = 1, CounterClockwise = 2, None = 3 };

Rotation InvertRotation(Rotation rotation);
CRLEImage RotateImage(CRLEImage image, Rotation rotation);
// The result lies at the corner of its line. A quarter turn exchanges the base line with the base column.
CMetricImage RotateMetricImage(const CMetricImage& cell, Rotation rotation);
Vsk::CPtr<CRecognizerImage> RotateRecognizerImage(const CMetricImage& cell, Rotation rotation);

} // namespace Kestrel
