/*
 * Maps image coordinates to picture coordinates by scale and origin, then paints squares or tinted
 * rectangles clipped to the picture. Lines and contours all end in DrawLine, while images are
 * tinted run by run. The view keeps a reference to the picture and its size at construction, so
 * the picture must outlive it and keep its size.
 */
#include "Images/Drawing/DrawTools.h"

#include <algorithm>

namespace Kestrel {

CDrawingView::CDrawingView(CColorImage& picture, CPoint origin, Vsk::rational scale)
    : picture_(picture), bounds_(0, 0, picture.Width(), picture.Height()), origin_(origin), scale_(scale)
{
    VSK_ASSERT(picture && scale > 0);
}

CPoint CDrawingView::MapPoint(CPoint corner) const
{
    return origin_ + CPoint{ (corner.x * scale_).Round(), (corner.y * scale_).Round() };
}

CPoint CDrawingView::MapImagePoint(CImagePoint pixel) const
{
    VSK_ASSERT(pixel.IsDefined());
    constexpr Vsk::rational Half(1, 2);
    // The half moves from the corner to the centre: at scale 4, pixel 2 maps to 10 past the
    // origin, midway between its corners at 8 and 12.
    return origin_ + CPoint{ ((pixel.x + Half) * scale_).Round(), ((pixel.y + Half) * scale_).Round() };
}

void CDrawingView::DrawImageLine(CImagePoint from, CImagePoint to, CPen pen)
{
    DrawLine(MapImagePoint(from), MapImagePoint(to), pen);
}

void CDrawingView::DrawPolyline(std::span<const CImagePoint> pixels, CPen pen)
{
    for (size_t i = 1; i < pixels.size(); ++i)
        DrawImageLine(pixels[i - 1], pixels[i], pen);
}

void CDrawingView::DrawPointPolyline(std::span<const CPoint> corners, CPen pen)
{
    for (size_t i = 1; i < corners.size(); ++i)
        DrawLine(MapPoint(corners[i - 1]), MapPoint(corners[i]), pen);
}

void CDrawingView::DrawImage(CPoint position, const CRLEImage& image, uint32_t color)
{
    if (image.IsNull())
        return;
    int y = position.y;
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row) {
            const CPoint from = MapPoint({ position.x + run.start, y });
            // The exclusive ends are mapped like starts, so adjoining runs and rows meet without a
            // gap.
            const CPoint to = MapPoint({ position.x + run.end, y + 1 });
            // Black wins when the image shrinks.
            const CRect area = CRect(from.x, from.y, std::max(to.x, from.x + 1), std::max(to.y, from.y + 1)) & bounds_;
            // The bitwise AND can only clear bits: white takes the colour, black stays black, and
            // overlapping tints combine.
            for (int line = area.top; line < area.bottom; ++line)
                for (uint32_t& pixel : picture_.MutableRow(line).subspan(area.left, area.Width()))
                    pixel &= color;
        }
        ++y;
    }
}

void CDrawingView::DrawContour(const CContour& contour, CPen pen)
{
    std::vector<CPoint> corners{ { contour.GetStart().x, contour.GetStart().y } };
    // The steps lead back to the start corner, so the last segment closes the outline.
    for (const Step step : contour.GetSteps())
        corners.push_back(corners.back() + CPoint{ GetStepVector(step).x, GetStepVector(step).y });
    DrawPointPolyline(corners, pen);
    for (const CContour& child : contour.GetChildren())
        DrawContour(child, pen);
}

void CDrawingView::DrawContours(const CContourImage& contours, CPen pen)
{
    for (const CContour& contour : contours.GetTopLevelContours())
        DrawContour(contour, pen);
}

void CDrawingView::DrawLine(CPoint from, CPoint to, CPen pen)
{
    const CPoint way = to - from;
    // One dot for each unit of the longer axis leaves no gap. The minimum of 1 avoids a division
    // by zero when both ends coincide, and still paints a dot.
    const int steps = std::max({ std::abs(way.x), std::abs(way.y), 1 });
    // The 64-bit counter widens the products below before they can overflow.
    for (int64_t step = 0; step <= steps; ++step) {
        // An odd pen is centred on the point; an even one reaches one pixel farther left and up.
        const int left = from.x + static_cast<int>(Vsk::RoundDivide(way.x * step, steps)) - pen.width / 2;
        const int top = from.y + static_cast<int>(Vsk::RoundDivide(way.y * step, steps)) - pen.width / 2;
        const CRect dot = CRect(left, top, left + pen.width, top + pen.width) & bounds_;
        for (int y = dot.top; y < dot.bottom; ++y)
            std::ranges::fill(picture_.MutableRow(y).subspan(dot.left, dot.Width()), pen.color);
    }
}

} // namespace Kestrel
