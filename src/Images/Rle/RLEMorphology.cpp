/*
 * Vertical growth, shrinkage and support tests combine an image with shifted copies of itself,
 * while horizontal changes move run ends in place. Results keep the input's width and height, with
 * white entering at the edges. Masking instead rebuilds the image through a CRLEImageBuilder,
 * walking both inputs row by row in step.
 */
#include "Images/Rle/RLEMorphology.h"

#include "Images/Rle/RowWriter.h"

namespace Kestrel {

namespace {

// The rows moved down by `dy`, or up when it is negative; white comes in at the edge.
CRLEImage MoveDown(const CRLEImage& image, int dy)
{
    const int height = image.Height();
    const int emptyRows = std::min(std::abs(dy), height);
    // The source's cell count is room enough: each row pushed out held at least its terminator,
    // and the white row replacing it takes one cell.
    CRLEImage moved(image.Width(), height, image.GetDataLength());
    if (dy >= 0)
        CopyRLERows(image.Runs(), WriteEmptyRLERows(moved.MutableRuns(), emptyRows), height - emptyRows);
    else
        WriteEmptyRLERows(CopyRLERows(image.Row(emptyRows), moved.MutableRuns(), height - emptyRows), emptyRows);
    return moved;
}

// Combines every row with the `distance` rows next to it in one direction, doubling the reach at each step.
CRLEImage CombineWithNeighbours(CRLEImage image, int distance, int direction, RLERowOperation operation)
{
    VSK_ASSERT(distance >= 0);
    for (int reach = 0; reach < distance;) {
        // A step of at most reach + 1 leaves no gap between the two windows, and their overlap
        // cannot change a union or an intersection. Distance 5 takes the steps 1, 2 and 2.
        const int step = std::min(reach + 1, distance - reach);
        image = image.CombineRows(MoveDown(image, direction * step), operation);
        reach += step;
    }
    return image;
}

void AddRunsInColumns(CRLEImageBuilder& builder, const CRLERun* row, int left, int right)
{
    // Runs that end at or before `left` become empty stretches, which AddRun ignores. The
    // terminator's start ends the loop.
    for (; row->start < right; ++row)
        builder.AddRun(std::max<int>(row->start, left), std::min<int>(row->end, right));
}

} // namespace

void WidenRuns(CRLEImage& image, int dx)
{
    if (dx == 0)
        return;
    CRLERun* const cells = image.MutableRuns();
    TransformRuns(cells, cells, image.Height(), [dx, width = image.Width()](CRLERun run, CRowWriter& writer) {
        writer.Add(run.start, std::min(run.end + dx, width));
    });
}

CRLEImage DilateDown(const CRLEImage& image, int dy)
{
    return CombineWithNeighbours(image, dy, 1, UniteRLERows);
}

CRLEImage ErodeDown(const CRLEImage& image, int dy)
{
    // White enters from below, so the last `dy` rows always come out white.
    return CombineWithNeighbours(image, dy, -1, IntersectRLERows);
}

CRLEImage DilateSquare(const CRLEImage& image, int distance)
{
    CRLEImage dilated = DilateDown(image, distance);
    WidenRuns(dilated, distance);
    return dilated;
}

CRLEImage KeepVerticallySupported(const CRLEImage& image)
{
    return IntersectRLEImages(image, UniteRLEImages(MoveDown(image, 1), MoveDown(image, -1)));
}

CRLEImage PasteRect(const CRLEImage& inside, const CRLEImage& outside, const CRect& rect)
{
    VSK_ASSERT(inside.Width() == outside.Width() && inside.Height() == outside.Height());
    const int width = outside.Width();
    const int left = std::clamp(rect.left, 0, width);
    // With `left` as the lower bound, an inverted rectangle becomes an empty one.
    const int right = std::clamp(rect.right, left, width);
    CRLEImageBuilder builder(width);
    const CRLERun* insideRow = inside.Runs();
    for (const CRLERow& row : outside.Rows()) {
        if (row.y >= rect.top && row.y < rect.bottom) {
            // The builder needs ascending starts, hence left, middle, right. It also joins runs
            // that meet at a seam.
            AddRunsInColumns(builder, row.data(), 0, left);
            AddRunsInColumns(builder, insideRow, left, right);
            AddRunsInColumns(builder, row.data(), right, width);
            builder.EndRow();
        } else {
            builder.AddRows(row.data());
        }
        insideRow = NextRLERow(insideRow);
    }
    return builder.Build();
}

CRLEImage ClearOutsideRect(const CRLEImage& image, const CRect& rect)
{
    return PasteRect(image, CRLEImage::Blank(image.Width(), image.Height()), rect);
}

} // namespace Kestrel
