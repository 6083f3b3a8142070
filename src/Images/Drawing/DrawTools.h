// Draws points, images and contours into a colour picture, magnified, for a person who wants to see what a stage did.
#pragma once

#include "Images/Contours/ContourImage.h"
#include "Images/Gray/GrayImage.h"
#include "Images/Rle/RLEImage.h"

namespace Kestrel {

// Colours are 0x00BBGGRR. What falls outside the picture is left out.
class CDrawingView {
public:
    // The corner (0, 0) of an image lands on `origin`. The scale is positive.
    CDrawingView(CColorImage& picture, CPoint origin, Vsk::rational scale);

    // The corner of a pixel, and its centre.
    CPoint MapPoint(CPoint corner) const;
    CPoint MapImagePoint(CImagePoint pixel) const;

    void DrawImageLine(CImagePoint from, CImagePoint to, uint32_t color);
    void DrawPolyline(std::span<const CImagePoint> pixels, uint32_t color);
    void DrawPointPolyline(std::span<const CPoint> corners, uint32_t color);
    // Tints the picture where the image is black.
    void DrawImage(CPoint position, const CRLEImage& image, uint32_t color);
    // With the contours inside it.
    void DrawContour(const CContour& contour, uint32_t color);
    void DrawContours(const CContourImage& contours, uint32_t color);

private:
    void DrawLine(CPoint from, CPoint to, uint32_t color);

    CColorImage& picture_;
    CRect bounds_;
    CPoint origin_;
    Vsk::rational scale_;
};

} // namespace Kestrel
