// The edits by which structural patterns isolate a piece of a character. Each needs a writable cell, unless it has
// nothing to do. None lets a cell grow far beyond the size of a letter, since what measures it later is not all linear.
#pragma once

#include "Images/Contours/SingleContourPart.h"
#include "Images/Strokes/ImageStick.h"

#include <functional>

namespace Kestrel {

// The width is rounded up to whole pixels. The cell grows to hold both ends, and the stroke is clipped to it.
void DrawThickLine(CRecognizerImage& cell, const CImageSegment& segment, CFixedNumber width);
void PaintRect(CRecognizerImage& cell, const CImageRect& rect);
void EraseRect(CRecognizerImage& cell, const CImageRect& rect);
void CropToRect(CRecognizerImage& cell, const CImageRect& rect);
void PaintInsideContour(CRecognizerImage& cell, const CConnectedContour& contour);
void EraseInsideContour(CRecognizerImage& cell, const CConnectedContour& contour);
void KeepInsideContour(CRecognizerImage& cell, const CConnectedContour& contour);
void KeepPixels(CRecognizerImage& cell, const std::function<bool(CImagePoint)>& isKept);
void IntersectWith(CRecognizerImage& cell, const CRecognizerImage& other);
void SubtractImage(CRecognizerImage& cell, const CRecognizerImage& other);

// Removes the side of the line that the direction points to. A run that ends within `halfWidth` of the line is not cut
// but stays or goes as a whole.
void CutByLine(CRecognizerImage& cell, const CImageLine& line, int removeDirection, double halfWidth);
// Keeps the ink of the stick and a little beyond its ends. Returns the largest extent of that ink across the stick.
int CutImageToStick(CRecognizerImage& cell, const CImageStick& stick);

// Turns by the angle whatever is upright, or whatever is level when the cell shears its columns.
void ShearByAngle(CRecognizerImage& cell, int degrees);
// Takes a stick, with its image, into the coordinates of a sheared cell and back.
void ShearStick(const CRecognizerImage& sheared, CImageStick& stick);
void UnshearStick(const CRecognizerImage& sheared, CImageStick& stick);

Vsk::CPtr<CRecognizerImage> SubtractImages(const CRecognizerImage& first, const CRecognizerImage& second);
Vsk::CPtr<CRecognizerImage> IntersectImages(const CRecognizerImage& first, const CRecognizerImage& second);

// The same, to look at only.
Vsk::CPtr<const CRecognizerImage> GetIntersection(const Vsk::CPtr<CRecognizerImage>& first,
                                                  const Vsk::CPtr<CRecognizerImage>& second);

// Patterns ask many questions about one pair of sticks. While a scope lives, GetIntersection remembers its last pair
// and hands out the same result again, until one of the two is edited. Scopes nest.
class CIntersectionScope {
public:
    CIntersectionScope();
    ~CIntersectionScope();
    CIntersectionScope(const CIntersectionScope&) = delete;
    CIntersectionScope& operator=(const CIntersectionScope&) = delete;
};

} // namespace Kestrel
