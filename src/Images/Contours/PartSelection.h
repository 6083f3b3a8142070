// Ways to pick contour parts out of a set or an image. The first of equals wins, and where there is nothing to pick the
// answer is the undefined part.
#pragma once

#include "Images/Contours/MultipleContourParts.h"

namespace Kestrel {

// By the distance between its two farthest pixels.
CConnectedContour GetLargestContour(const CMultipleContourParts& set);
CConnectedContour GetLargestAreaContour(const CMultipleContourParts& set);
CConnectedContour GetTopmostContour(const CMultipleContourParts& set);
CConnectedContour GetBottommostContour(const CMultipleContourParts& set);
CConnectedContour GetLeftmostContour(const CMultipleContourParts& set);
CConnectedContour GetRightmostContour(const CMultipleContourParts& set);
CSingleContourPart GetLongestSinglePart(const CMultipleContourParts& set);
CSingleContourPart GetTopmostSinglePart(const CMultipleContourParts& set);
CSingleContourPart GetBottommostSinglePart(const CMultipleContourParts& set);

// Undefined unless they are two different places on one contour.
CSingleContourPart MakeSinglePartBetweenPixels(const CContourPixel& from, const CContourPixel& to);
// The largest contour directly inside this one that lies in the rectangle; undefined when two are equally large.
CConnectedContour FindInnerContourInRect(const CConnectedContour& contour, const CImageRect& rect);

// Everything else in the same image.
CMultipleContourParts MakeOtherContoursOfImage(const CConnectedContour& contour);
CMultipleContourParts MakeComplementOfSinglePart(const CSingleContourPart& part);
// What is left of the part without the stretches that run along a contour of the other image.
CMultipleContourParts GetUnsharedPartPieces(const CContourImage& other, const CSingleContourPart& part);

} // namespace Kestrel
