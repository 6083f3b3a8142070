// What structural patterns ask of a cell's pixels: rays, extremes, counts and centres. Points and rectangles are in
// line coordinates and may lie anywhere. A search that finds nothing answers the undefined pixel.
#pragma once

#include "Images/Cell/RecognizerImage.h"
#include "Images/Contours/ContourPixel.h"

namespace Kestrel {

// Ink

bool IsBlackPixel(const CRecognizerImage& cell, CImagePoint point);
int CountBlackPixelsInRect(const CRecognizerImage& cell, const CImageRect& rect);
CFixedNumber GetBlackDensity(const CRecognizerImage& cell);
// The centre of gravity; without ink, the middle of the place. The rectangle must meet that of the cell's contours.
CImagePoint GetBlackCenter(const CRecognizerImage& cell, const CImageRect& rect);
CFixedNumber GetBlackCenterX(const CRecognizerImage& cell, const CImageRect& rect);
CFixedNumber GetBlackCenterY(const CRecognizerImage& cell, const CImageRect& rect);
CFixedNumber GetStrokeWidthInRect(const CRecognizerImage& cell, const CImageRect& rect);

// Rays

// The last black pixel on the way from a black point.
CContourPixel FindContourPixelInDirection(const CRecognizerImage& cell, CImagePoint point, int angle);
// The ray may start outside the cell.
CContourPixel FindRayEntryContourPixel(const CRecognizerImage& cell, const CImageLine& ray);
CContourPixel FindRayExitContourPixel(const CRecognizerImage& cell, const CImageLine& ray);
int CountRayColourChanges(const CRecognizerImage& cell, const CImageLine& ray);
// Where the ink around a black point ends soonest, within the sector that opens from the first angle to the second.
CContourPixel FindNearestContourPixelInSector(const CRecognizerImage& cell, CImagePoint point, int fromAngle,
                                              int toAngle);

// Contours

// Holes do not count.
CContourPixel FindExtremeContourPoint(const CRecognizerImage& cell, const CImageRect& rect, int angle);
CContourPixel GetExtremeContourPixel(const CRecognizerImage& cell, int angle);
// From white to black across the contour, and not normalized; undefined for a lone pixel.
int GetEdgeDirection(const CRecognizerImage& cell, const CContourPixel& pixel);
CFixedNumber GetStrokeWidthAtPixel(const CRecognizerImage& cell, const CContourPixel& pixel);
// The line must be horizontal or vertical.
int CountLineCrossings(const CContour& contour, const CImageLine& line);
// Top-level contours that are wider or taller than the size.
int CountContoursLargerThan(const CRecognizerImage& cell, CFixedNumber size);
// Than a fifth of the rectangle's longer side.
bool HasNoContourLargerThanFifth(const CRecognizerImage& cell, const CImageRect& rect);

} // namespace Kestrel
