// An area of a page: the union of some rectangles.
#pragma once

#include <Kestrel/Rect.h>

#include <vector>

namespace Kestrel {

class CRegion {
public:
    CRegion() = default;
    CRegion(const CRect& rect) { AddRect(rect); }

    // None is empty and no two overlap.
    const std::vector<CRect>& GetRectangles() const { return rects_; }
    bool IsEmpty() const { return rects_.empty(); }
    CRect GetRect() const;
    // The rectangle around the part of the region that lies inside the window.
    CRect GetRectWithin(const CRect& window) const;

    void AddRect(const CRect& rect);
    void SubtractRect(const CRect& rect);
    void ExcludeRegion(const CRegion& other);

private:
    std::vector<CRect> rects_;
};

} // namespace Kestrel
