#include "RectTracker.h"

#include "Platform/Vsk/Arithmetic.h"
#include "Training/WindowSettings.h"

namespace Kestrel {

CLeftBoundedRectTracker::CLeftBoundedRectTracker(const CRect& rect, const CRect& bounds, int scale)
    : rect_(rect), bounds_(bounds), scale_(scale)
{
    VSK_ASSERT(scale >= 1 && rect.left == bounds.left);
}

std::vector<CTrackerHandle> CLeftBoundedRectTracker::GetHandles() const
{
    using enum FrameEdge;
    const int size = TrainingTrackerHandleSize.Get();
    const auto square = [size](int left, int top) { return CRect(left, top, left + size, top + size); };
    const int above = rect_.top - size;
    std::vector<CTrackerHandle> handles{ { { Top, Right }, square(rect_.right, above) },
                                         { { Bottom, Right }, square(rect_.right, rect_.bottom) } };
    if (rect_.Height() > 3 * size)
        handles.push_back({ Right, square(rect_.right, (rect_.top + rect_.bottom - size) / 2) });
    if (rect_.Width() > 3 * size) {
        const int middle = (rect_.left + rect_.right - size) / 2;
        handles.push_back({ Top, square(middle, above) });
        handles.push_back({ Bottom, square(middle, rect_.bottom) });
    }
    return handles;
}

std::optional<CTrackerHandle> CLeftBoundedRectTracker::HitTest(CPoint point) const
{
    for (const CTrackerHandle& handle : GetHandles())
        if (handle.area.Contains(point))
            return handle;
    return {};
}

CRect CLeftBoundedRectTracker::Dragged(const CTrackerHandle& handle, CPoint shift) const
{
    // The rectangle never turns inside out: an edge stops one step before the opposite one.
    const auto move = [this](int edge, int distance, int least, int greatest) {
        return std::clamp(edge + Vsk::RoundDivideAwayFromZero(distance, scale_) * scale_, std::min(least, edge),
                          std::max(greatest, edge));
    };
    CRect rect = rect_;
    if (handle.movedEdges.Has(FrameEdge::Top))
        rect.top = move(rect.top, shift.y, bounds_.top, rect.bottom - scale_);
    if (handle.movedEdges.Has(FrameEdge::Bottom))
        rect.bottom = move(rect.bottom, shift.y, rect.top + scale_, bounds_.bottom);
    if (handle.movedEdges.Has(FrameEdge::Right))
        rect.right = move(rect.right, shift.x, rect.left + scale_, bounds_.right);
    return rect;
}

} // namespace Kestrel
