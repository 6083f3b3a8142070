// How the side of a stroke runs and bends: its hull, its chord, the lines that fit it, and how near another side comes.
// Every measure refuses a part without a contour.
#pragma once

#include "Images/Contours/SingleContourPart.h"

namespace Kestrel {

// As seen on the page. An outline turns clockwise where it is convex, a hole the other way.
enum class Turn { CounterClockwise, Clockwise };

// As a tolerance: only the deepest bay counts.
inline constexpr CFixedNumber NoTolerance{ -1 };

// The sum of the depths of those bays that are deeper than the tolerance, behind a hull that turns only the given way.
CFixedNumber GetHullDeviation(const CSingleContourPart& part, Turn hullTurn, CFixedNumber tolerance = NoTolerance);
CFixedNumber GetHullDeviation(const CConnectedContour& contour, CFixedNumber tolerance = NoTolerance);

// How far the part strays to the left of the way from its start to its end, and to the right. Half its length when the
// two ends meet.
CFixedNumber GetNegativeChordDeviation(const CSingleContourPart& part);
CFixedNumber GetPositiveChordDeviation(const CSingleContourPart& part);
// The part must lie on one side of its chord.
CFixedNumber GetChordArea(const CSingleContourPart& part);

// Points from the start toward the end; undefined for a single pixel.
int GetRegressionAngle(const CSingleContourPart& part);
CImageLine GetRegressionLine(const CSingleContourPart& part);
// The column or row along which at least the given share of the part's height or width runs; undefined without one.
CImageLine GetMainVerticalLine(const CSingleContourPart& part, CFixedNumber share);
CImageLine GetMainHorizontalLine(const CSingleContourPart& part, CFixedNumber share);
// From the top-left corner of the part's image.
CFixedNumber GetMeanX(const CSingleContourPart& part);
CFixedNumber GetMeanY(const CSingleContourPart& part);

// From a pixel of the first part to the nearest of the second.
CImageSegment FindClosestPoints(const CPartOfOneContour& first, const CPartOfOneContour& second);
// The same between the white pixels beside the parts.
CImageSegment GetClosestSegmentBetweenParts(const CSingleContourPart& first, const CSingleContourPart& second);

// The fraction, from 0 to 1, is one of the part's pixel count.
CContourPixel GetPixelAt(const CSingleContourPart& part, CFixedNumber fraction);

} // namespace Kestrel
