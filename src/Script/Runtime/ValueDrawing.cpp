/*
 * Turns script values into strokes on a drawing view, one overload for each kind of value. The
 * compound values lead back to simpler overloads: a contour pixel is drawn as its point, an arc or
 * a stick as its image. Contour parts are split into single contours, which DrawPixels traces one
 * by one. The overloads for simple values test them before drawing, so a caller may pass any value
 * without asking first.
 */
#include "Script/Runtime/Values.h"

#include "Images/Contours/CellContours.h"
#include "Images/Drawing/DrawTools.h"

namespace Kestrel::Qel {

namespace {

constexpr int PenWidth = 2;

// Halves each channel and adds 0x80 to it. The mask removes the bit that the shift brings down
// from the channel above, and no sum can carry, since 0x7F + 0x80 is 0xFF. So 0x0000FF becomes
// 0x8080FF, and black becomes 0x808080.
std::uint32_t HalfwayToWhite(std::uint32_t color)
{
    return ((color >> 1) & 0x7F7F7F) + 0x808080;
}

void DrawPixels(CDrawingView& view, const CPartOfOneContour& part, std::uint32_t color)
{
    std::vector<Point> pixels;
    for (int i = 0; i < part.GetPixelCount(); ++i)
        pixels.push_back(part.GetPoint(i));
    // A lone pixel has no outline.
    if (pixels.size() > 1 && dynamic_cast<const CConnectedContour*>(&part))
        pixels.push_back(pixels.front());
    view.DrawPolyline(pixels, { color, PenWidth });
}

} // namespace

void DrawValue(CDrawingView& view, Point point, std::uint32_t color)
{
    if (!point.IsDefined())
        return;
    for (const Vector diagonal : { Vector{ -1, -1 }, Vector{ -1, 1 }, Vector{ 1, -1 }, Vector{ 1, 1 } })
        view.DrawImageLine(point, point + diagonal, { color, PenWidth });
}

void DrawValue(CDrawingView& view, Line line, std::uint32_t color)
{
    if (!line.IsDefined())
        return;
    // The line is shown as two strokes from its point, one along its heading and one against it.
    const Vector reach = CHeading(line.GetDirection()).GetUnit();
    for (const Vector half : { reach, Vector{ -reach.x, -reach.y } })
        view.DrawImageLine(line.GetPoint(), line.GetPoint() + half, { color, PenWidth });
}

void DrawValue(CDrawingView& view, Segment segment, std::uint32_t color)
{
    if (segment.IsDefined())
        view.DrawImageLine(segment.first, segment.second, { color, PenWidth });
}

void DrawValue(CDrawingView& view, Rect rect, std::uint32_t color)
{
    const auto [left, top, right, bottom] = rect;
    const Point corners[] = { { left, top }, { right, top }, { right, bottom }, { left, bottom }, { left, top } };
    // Equal bounds still count as a rectangle; only crossed ones draw nothing.
    if (left <= right && top <= bottom)
        view.DrawPolyline(corners, { color, PenWidth });
}

void DrawValue(CDrawingView& view, const ContourPixel& pixel, std::uint32_t color)
{
    if (pixel.IsDefined())
        DrawValue(view, pixel.GetPoint(), color);
}

void DrawValue(CDrawingView& view, const ContourPart& part, std::uint32_t color)
{
    if (!part || !part->IsValid())
        return;
    const auto* parts = dynamic_cast<const CMultipleContourParts*>(part.get());
    // This casts to a reference, so a part of neither kind throws std::bad_cast instead of giving
    // a null.
    if (!parts)
        return DrawPixels(view, dynamic_cast<const CPartOfOneContour&>(*part), color);
    for (const CConnectedContour& member : parts->GetWholeContours())
        DrawPixels(view, member, color);
    for (const CSingleContourPart& member : parts->GetSingleParts())
        DrawPixels(view, member, color);
}

void DrawValue(CDrawingView& view, const RecognizerImage& image, std::uint32_t color)
{
    if (!image || image->IsEmpty())
        return;
    // The paler body goes first, so that the contours come over it in the full colour.
    view.DrawImage({ image->Rect().left, image->Rect().top }, image->GetImage(), HalfwayToWhite(color));
    view.DrawContours(*GetContourImage(*image), color);
}

void DrawValue(CDrawingView& view, const Arc& arc, std::uint32_t color)
{
    DrawValue(view, arc.image, color);
}

void DrawValue(CDrawingView& view, const Stick& stick, std::uint32_t color)
{
    if (stick.IsDefined())
        DrawValue(view, stick.image, color);
}

} // namespace Kestrel::Qel
