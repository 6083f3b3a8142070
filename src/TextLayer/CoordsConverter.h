// Turns a rectangle of the page so that text of one direction runs from left to right.
#pragma once

#include <Kestrel/PageBlock.h>

namespace Kestrel {

struct CCoordsConverter {
    TextDirection direction = TextDirection::Right;
    // Of the rectangle before it is turned.
    int width = 0;
    int height = 0;
    // Afterwards, left and right change places.
    bool isMirrored = false;

    CPoint ConvertPoint(CPoint point) const;
    // The corners may come in any order.
    CRect ConvertRect(const CRect& rect) const;
    CCoordsConverter Inverse() const;
};

// Between the page and the image of a block.
class CImageMapping {
public:
    explicit CImageMapping(const CPageBlock& block);

    CPoint FromPage(CPoint point) const { return toImage_.ConvertPoint(point - origin_); }
    CRect FromPage(const CRect& rect) const { return toImage_.ConvertRect(rect.Shifted(-origin_.x, -origin_.y)); }
    CRect ToPage(const CRect& rect) const { return toImage_.Inverse().ConvertRect(rect).Shifted(origin_.x, origin_.y); }

private:
    CPoint origin_;
    CCoordsConverter toImage_;
};

// Nothing of a page lies further out, and what a layer places there is drawn in.
inline constexpr int MaxPageCoordinate = 32767;
CPoint ClampToPage(CPoint point);
CRect ClampToPage(const CRect& rect);

} // namespace Kestrel
