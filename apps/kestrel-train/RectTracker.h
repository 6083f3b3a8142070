// The frame around the selection, with the handles by which it is dragged. Its left edge is where the last letter
// ended, and does not move. Everything is in the pixels of the view.
#pragma once

#include <Kestrel/Flags.h>
#include <Kestrel/Rect.h>

#include <optional>
#include <vector>

namespace Kestrel {

enum class FrameEdge { Top = 0x1, Right = 0x2, Bottom = 0x4 };

struct CTrackerHandle {
    Vsk::CFlags<FrameEdge> movedEdges;
    CRect area;
};

class CLeftBoundedRectTracker {
public:
    // The edges move within the bounds, in steps of `scale`.
    CLeftBoundedRectTracker(const CRect& rect, const CRect& bounds, int scale);

    const CRect& Rect() const { return rect_; }
    std::vector<CTrackerHandle> GetHandles() const;
    std::optional<CTrackerHandle> HitTest(CPoint point) const;
    // What the rectangle becomes when the handle is moved by so much.
    CRect Dragged(const CTrackerHandle& handle, CPoint shift) const;

private:
    CRect rect_;
    CRect bounds_;
    int scale_;
};

} // namespace Kestrel
