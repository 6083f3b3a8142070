// The contours of a character cell and what is measured on them, computed once for each content of the cell.
#pragma once

#include "Images/Contours/ContourFeatures.h"
#include "Images/Contours/ContourImage.h"

namespace Kestrel {

class CRecognizerImage;

// In line coordinates. The cell must not be empty. Copy the pointer to keep the contours beyond an edit of the cell.
const Vsk::CPtr<const CContourImage>& GetContourImage(const CRecognizerImage& cell);
const CContourFeatures& GetContourFeatures(const CRecognizerImage& cell);

} // namespace Kestrel
