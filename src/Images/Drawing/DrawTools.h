// Draws points, images and contours into a colour picture, magnified, for a person who wants to see what a stage did.
#pragma once

#include "Images/Contours/ContourImage.h"
#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// Colours are 0x00BBGGRR.
struct CPen {
    CPen(uint32_t penColor, int penWidth = 1) : color(penColor), width(penWidth) {}

    uint32_t color;
    int width;
};

// What falls outside the picture is left out.
class CDrawingView {
public:
    // The corner (0, 0) of an image lands on `origin`. The scale is positive.
    CDrawingView(CColorImage& picture, CPoint origin, Vsk::rational scale);

    // The corner of a pixel, and its centre.
    CPoint MapPoint(CPoint corner) const;
    CPoint MapImagePoint(CImagePoint pixel) const;

    void DrawImageLine(CImagePoint from, CImagePoint to, CPen pen);
    void DrawPolyline(std::span<const CImagePoint> pixels, CPen pen);
    void DrawPointPolyline(std::span<const CPoint> corners, CPen pen);
    // Tints the picture where the image is black.
    void DrawImage(CPoint position, const CRLEImage& image, uint32_t color);
    // With the contours inside it.
    void DrawContour(const CContour& contour, CPen pen);
    void DrawContours(const CContourImage& contours, CPen pen);

private:
    void DrawLine(CPoint from, CPoint to, CPen pen);

    CColorImage& picture_;
    CRect bounds_;
    CPoint origin_;
    Vsk::rational scale_;
};

} // namespace Kestrel
