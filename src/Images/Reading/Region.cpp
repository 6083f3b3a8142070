/*
 * Keeps an area as a list of rectangles. AddRect cuts the new rectangle out of those held before
 * appending it, so the two never overlap.
 */
#include <Kestrel/Region.h>

namespace Kestrel {

CRect CRegion::GetRect() const
{
    CRect bounds;
    for (const CRect& rect : rects_)
        bounds |= rect;
    return bounds;
}

CRect CRegion::GetRectWithin(const CRect& window) const
{
    CRect bounds;
    for (const CRect& rect : rects_)
        bounds |= rect & window;
    return bounds;
}

void CRegion::AddRect(const CRect& rect)
{
    if (rect.IsEmpty())
        return;
    SubtractRect(rect);
    rects_.push_back(rect);
}

void CRegion::SubtractRect(const CRect& rect)
{
    std::vector<CRect> rest;
    for (const CRect& old : rects_) {
        const CRect hole = old & rect;
        if (hole.IsEmpty()) {
            rest.push_back(old);
            continue;
        }
        // Full-width strips above and below the hole, with its left and right neighbours between
        // them. A hole 2,3,5,6 in 0,0,10,10 leaves 0,0,10,3, then 0,3,2,6, then 5,3,10,6, then
        // 0,6,10,10.
        const CRect around[] = { { old.left, old.top, old.right, hole.top },
                                 { old.left, hole.top, hole.left, hole.bottom },
                                 { hole.right, hole.top, old.right, hole.bottom },
                                 { old.left, hole.bottom, old.right, old.bottom } };
        // A hole flush with a side leaves an empty piece there.
        std::ranges::remove_copy_if(around, std::back_inserter(rest), &CRect::IsEmpty);
    }
    rects_ = std::move(rest);
}

void CRegion::ExcludeRegion(const CRegion& other)
{
    for (const CRect& rect : other.rects_)
        SubtractRect(rect);
}

} // namespace Kestrel
