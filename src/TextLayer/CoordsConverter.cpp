/*
 * Maps points and rectangles between the page and an image turned so that its text runs from left
 * to right. ConvertPoint turns first and then mirrors; the rectangle functions convert two
 * opposite corners and sort them again with Span.
 */
#include "TextLayer/CoordsConverter.h"

namespace Kestrel {

namespace {

bool IsVertical(TextDirection direction)
{
    return direction == TextDirection::Down || direction == TextDirection::Up;
}

CRect Span(CPoint a, CPoint b)
{
    return { std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y) };
}

} // namespace

CPoint CCoordsConverter::ConvertPoint(CPoint point) const
{
    const auto [x, y] = point;
    CPoint turned = point;
    // In a rectangle 100 wide and 50 high, (30, 10) becomes (10, 70), and the result is 50 wide
    // and 100 high. Mirroring therefore uses the old height as width and gives (40, 70).
    if (direction == TextDirection::Down)
        turned = { y, width - x };
    else if (direction == TextDirection::Left)
        turned = { width - x, height - y };
    else if (direction == TextDirection::Up)
        turned = { height - y, x };
    if (isMirrored)
        turned.x = (IsVertical(direction) ? height : width) - turned.x;
    return turned;
}

CRect CCoordsConverter::ConvertRect(const CRect& rect) const
{
    return Span(ConvertPoint(rect.TopLeft()), ConvertPoint({ rect.right, rect.bottom }));
}

CCoordsConverter CCoordsConverter::Inverse() const
{
    // A half turn undoes itself, with or without mirroring.
    if (!IsVertical(direction))
        return *this;
    const TextDirection opposite = direction == TextDirection::Down ? TextDirection::Up : TextDirection::Down;
    // The sizes are swapped because the input is now the turned rectangle. A mirrored quarter turn
    // is undone by the same direction.
    return { isMirrored ? direction : opposite, height, width, isMirrored };
}

CImageMapping::CImageMapping(const CPageBlock& block)
    : origin_(ClampToPage(block.placement.origin)),
      toImage_{ block.placement.direction, block.image->GetWidth(), block.image->GetHeight() }
{
    // The image is already turned, whereas the converter wants the sizes on the page.
    if (IsVertical(toImage_.direction))
        std::swap(toImage_.width, toImage_.height);
}

CPoint ClampToPage(CPoint point)
{
    return { std::clamp(point.x, -MaxPageCoordinate, MaxPageCoordinate),
             std::clamp(point.y, -MaxPageCoordinate, MaxPageCoordinate) };
}

CRect ClampToPage(const CRect& rect)
{
    return Span(ClampToPage(rect.TopLeft()), ClampToPage(CPoint{ rect.right, rect.bottom }));
}

} // namespace Kestrel
