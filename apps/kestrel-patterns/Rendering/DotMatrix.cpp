/*
 * Redraws a glyph as round dots on a grid. The glyph is scaled until one grid step is one pixel,
 * drawn into a small ink image, and given a disc wherever a pixel is inked enough; the dots are
 * then scaled back to the size of the glyph.
 */
#include "Rendering/DotMatrix.h"

#include "Rendering/InkImage.h"

#include <algorithm>
#include <cmath>

namespace Kestrel {
namespace {

// Rows of dots in one x-height.
constexpr int CoarsestGrid = 5;
constexpr int FinestGrid = 12;
// Print heads step closer along the line than their pins stand.
constexpr float CoarseColumnStep = 0.8F;
constexpr float LeastCoverage = 0.4F;

// Takes the coarsest grid that all points fall on. At 5 rows a coordinate of 0.4 lands on 2 and
// fits, but 0.5 lands on 2.5 and sends the search on to 6.
int FindGrid(const COutline& glyph)
{
    for (int rows = CoarsestGrid; rows < FinestGrid; ++rows) {
        const auto isOnGrid = [&](float value) { return std::abs(value * rows - std::round(value * rows)) < 0.02F; };
        if (std::ranges::all_of(glyph.points,
                                [&](COutlinePoint point) { return isOnGrid(point.x) && isOnGrid(point.y); }))
            return rows;
    }
    return FinestGrid;
}

} // namespace

COutline ToDotMatrix(const COutline& glyph, float dotSize)
{
    // A glyph without points would fit the coarsest grid, and its advance would then shrink by the
    // column step below.
    const float rows = static_cast<float>(glyph.points.empty() ? FinestGrid : FindGrid(glyph));
    COutline scaled = glyph;
    scaled.Scale(rows, rows);
    const COutlineBox box = scaled.GetBox();
    // Whole grid lines as edges make each pixel exactly one cell of the grid.
    const float left = std::floor(box.left);
    const float top = std::ceil(box.top);
    CInkImage grid(static_cast<int>(box.right - left) + 1, static_cast<int>(top - box.bottom) + 1);
    grid.Draw(scaled, { -left, top });

    // Only the coarsest grid is squeezed, and the advance with it: 5 steps become 4.
    const float step = rows == CoarsestGrid ? CoarseColumnStep : 1;
    COutline dots{ .advance = scaled.advance * step };
    for (int y = 0; y < grid.Height(); ++y) {
        for (int x = 0; x < grid.Width(); ++x)
            if (grid.At(x, y) >= LeastCoverage)
                dots.AddDisc({ (left + x + 0.5F) * step, top - y - 0.5F }, dotSize / 2);
    }
    dots.Scale(1 / rows, 1 / rows);
    return dots;
}

} // namespace Kestrel
