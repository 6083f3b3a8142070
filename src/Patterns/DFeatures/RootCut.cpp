/*
 * Cuts a root out by masking the image with two boundaries per direction, each a cheapest path
 * through a narrow band around a side of the rectangle. CutRoot builds a mask for left and right
 * and, with the image and its transpose exchanged, another for top and bottom. One CCjkRootCut
 * serves both, so its stroke width, margin and ink cost are the same in both directions.
 */
#include "Patterns/DFeatures/RootCut.h"

#include "Images/Geometry/CheapestPathFinder.h"

#include <algorithm>

namespace Kestrel {
namespace {

using Vsk::rational;

// By RootSide.
constexpr int PullWeights[] = { 4, 16, 1, 4 };
constexpr int StrokeEndsInkWeight = 40;

// The columns between which the left or the right boundary of the root may run.
struct CSideBand {
    // The limit inside the root. For a left side it is the larger column, for a right side the
    // smaller, so inner and outer have to be sorted before use as a range.
    int inner;
    int requested;
    int outer;
    RootSide kind;
    // 1 for a left side, at which runs start, and -1 for a right one.
    int direction;
};

class CCjkRootCut {
public:
    CCjkRootCut(const CRLEImage& image, const CRect& rect);

    // The mask that cuts off what lies left and right of the columns [left, right).
    CRLEImage MakeMask(const CRLEImage& image, const CRLEImage& transposed, int left, int right, RootSide leftKind,
                       RootSide rightKind) const;

private:
    rational strokeWidth_;
    int margin_;
    int inkCost_;

    void MoveToStrokeEnds(CSideBand& band, const CRLEImage& image) const;
    std::vector<int> FindBoundary(CSideBand band, const CRLEImage& image, const CRLEImage& transposed) const;
};

CCjkRootCut::CCjkRootCut(const CRLEImage& image, const CRect& rect)
{
    const int width = image.Width();
    const CRunCount strokes = image.CountShortRuns(width / 2);
    // The mean length of the short runs; the maximum avoids dividing by zero when there are none.
    strokeWidth_ = rational(strokes.pixels, std::max(strokes.runs, 1));
    // An image 40 wide with strokes of 4 gets min(8, 6) = 6 columns.
    margin_ = std::max(std::min(Vsk::RoundDivide(width, 5), (strokeWidth_ * 3 / 2).Round()), 1);
    // The stroke width is held between a twelfth and a third of the image's width, so odd ink
    // cannot drive the cost to extremes. A rectangle of 800 pixels with strokes of 4 in a width of
    // 40 costs 200.
    inkCost_ = (rational(rect.Area()) / std::clamp(strokeWidth_, rational(width, 12), rational(width, 3))).Round();
}

void CCjkRootCut::MoveToStrokeEnds(CSideBand& band, const CRLEImage& image) const
{
    // The ends of the neighbour's strokes, less those of the root's own.
    std::vector<int> ends(image.Width() + 1);
    for (const CRLERow& row : image.Rows()) {
        for (const CRLERun run : row) {
            // At a left side a run that ends counts for the column and one that starts counts
            // against it; at a right side the signs are reversed. A run may end at the image's
            // width, hence the extra element.
            ends[run.start] -= band.direction;
            ends[run.end] += band.direction;
        }
    }
    const int first = std::max(std::min(band.inner, band.outer), 1);
    const int last = std::min(std::max(band.inner, band.outer), image.Width() - 1);
    if (first > last)
        return;
    const auto best = std::max_element(ends.begin() + first, ends.begin() + last + 1);
    // With strokes 5 wide a column needs a net count of 3. The band then ends there, so the path
    // can run between the stroke ends and the root but not beyond. Below that the band stays as it
    // was.
    if (*best >= (strokeWidth_ * 3 / 5).Round())
        band.requested = band.outer = static_cast<int>(best - ends.begin());
}

std::vector<int> CCjkRootCut::FindBoundary(CSideBand band, const CRLEImage& image, const CRLEImage& transposed) const
{
    const bool seeksEnds = band.kind == RootSide::AtStrokeEnds;
    if (seeksEnds)
        MoveToStrokeEnds(band, image);
    const auto [low, high] = std::minmax(band.inner, band.outer);
    // No room to bend, as when the stroke ends lie at the inner limit: the cut is straight.
    if (low == high)
        return std::vector<int>(image.Height(), band.requested);
    // The path gives one column per row, so it is sought along the x axis of the transposed image,
    // where x is the row and y the column.
    return FindCheapestPath(
        transposed, { CRect(0, low, image.Height(), high), band.requested, low, high },
        { PullWeights[static_cast<int>(band.kind)], inkCost_, seeksEnds ? StrokeEndsInkWeight : 0 });
}

CRLEImage CCjkRootCut::MakeMask(const CRLEImage& image, const CRLEImage& transposed, int left, int right,
                                RootSide leftKind, RootSide rightKind) const
{
    // Keeps the two inner limits at least one column apart: for a width of 5 the inset is at most
    // 2, which leaves left + 2 and right - 2 = left + 3.
    const int inset = std::min(margin_, (right - left + 1) / 2 - 1);
    const std::vector<int> starts =
        FindBoundary({ left + inset, left, std::max(left - margin_, 0), leftKind, 1 }, image, transposed);
    const std::vector<int> ends = FindBoundary(
        { right - inset, right, std::min(right + margin_, image.Width()), rightKind, -1 }, image, transposed);
    CRLEImageBuilder mask(image.Width());
    for (int y = 0; y < image.Height(); ++y) {
        mask.AddRun(starts[y], ends[y]);
        mask.EndRow();
    }
    return mask.Build();
}

} // namespace

CRLEImage CutRoot(const CRLEImage& image, const CRLEImage& transposed, const CRect& rect, const CRootSides& sides)
{
    if (rect.Width() <= 2 || rect.Height() <= 2)
        return {};
    VSK_ASSERT(image.Rect().Contains(rect));
    const auto [left, top, right, bottom] = sides;
    const CCjkRootCut cut(image, rect);
    CRLEImage root = image;
    // Both masks are made from the whole image and not from the root cut so far, so the second
    // still sees the neighbours' strokes. A direction that the rectangle fills needs no mask.
    if (rect.Width() < image.Width())
        root = IntersectRLEImages(root, cut.MakeMask(image, transposed, rect.left, rect.right, left, right));
    if (rect.Height() < image.Height())
        root =
            IntersectRLEImages(root, cut.MakeMask(transposed, image, rect.top, rect.bottom, top, bottom).Transpose());
    return root;
}

} // namespace Kestrel
