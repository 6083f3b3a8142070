/*
 * Measures the current path in device pixels and judges from that whether it is made of rulings.
 * MeasurePath walks the points of each subpath once, gathering boxes, curves and squareness.
 * FindRulings then tests the boxes: a stroke by its line width and the length of its parts, a fill
 * by the thinness of the parts themselves.
 */
#include "Pdf/Poppler/Outlines.h"

#include "Pdf/Poppler/DeviceSpace.h"

#include <GfxState.h>

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int ThickestRule = 11;

// Shorter ones may be signs.
bool IsLong(const CRect& part)
{
    constexpr int ShortestAcross = 34;
    constexpr int ShortestDown = 20;
    return part.Width() >= ShortestAcross || part.Height() >= ShortestDown;
}

bool IsRule(const CRect& part)
{
    return std::min(part.Width(), part.Height()) <= ThickestRule && IsLong(part);
}

} // namespace

COutline MeasurePath(GfxState& state)
{
    COutline outline;
    int pointCount = 0;
    for (int index = 0; index < state.getPath()->getNumSubpaths(); ++index) {
        const GfxSubpath& part = *state.getPath()->getSubpath(index);
        CRect& bounds = outline.parts.emplace_back();
        CPoint last;
        for (int point = 0; point < part.getNumPoints(); ++point, ++pointCount) {
            const CPoint here = ToDevice(state, part.getX(point), part.getY(point));
            bounds |= PixelAt(here);
            outline.hasCurves |= part.getCurve(point);
            // One slanted step, which changes both coordinates, clears the flag for the whole
            // path. The jump from one subpath to the next is no step, hence the test for point 0.
            outline.isSquare &= point == 0 || here.x == last.x || here.y == last.y;
            last = here;
        }
        outline.bounds |= bounds;
    }
    outline.isSquare &= !outline.hasCurves;
    // Five points are four corners and the return to the first, so a frame left open with four
    // does not count.
    outline.isRectangle = outline.isSquare && outline.parts.size() == 1 && pointCount == 5;
    // The parts stay unclipped, so FindRulings judges lines by their full length.
    outline.bounds = Clipped(state, outline.bounds);
    return outline;
}

std::vector<CRect> FindRulings(GfxState& state, Painting painting)
{
    const COutline outline = MeasurePath(state);
    const std::vector<CRect>& parts = outline.parts;
    // One short part rejects the whole path. A path without parts passes all_of, but what is
    // returned is then empty anyway.
    const bool isRuling = painting == Painting::Stroke
                              ? state.getTransformedLineWidth() <= ThickestRule && std::ranges::all_of(parts, IsLong)
                              : std::ranges::all_of(parts, IsRule);
    return outline.isSquare && isRuling ? parts : std::vector<CRect>();
}

} // namespace Kestrel
