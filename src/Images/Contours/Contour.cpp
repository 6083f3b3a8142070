/*
 * Measures a traced contour: nesting, area, lengths, longest chord and the pixels it encloses.
 * Areas and containment are summed over the steps between corners, while lengths and chords run
 * through the boundary pixels. The length and the farthest pixels are worked out on the first
 * request and kept, so steps and pixels must not change afterwards.
 */
#include "Images/Contours/Contour.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace Kestrel {

bool CContour::IsAncestorOf(const CContour& other) const
{
    const CContour* ancestor = other.parent_;
    while (ancestor != nullptr && ancestor != this)
        ancestor = ancestor->parent_;
    return ancestor != nullptr;
}

int CContour::CountChildrenLargerThan(CFixedNumber size) const
{
    int count = 0;
    for (const CContour& child : GetChildren())
        count += CFixedNumber(std::max(child.GetWidth(), child.GetHeight())) > size ? 1 : 0;
    return count;
}

CImageRect CContour::GetPixelRect() const
{
    const auto [left, top, right, bottom] = cornerRect_;
    // The black pixels along a hole lie outside its corners, those along an outline inside. With
    // corners from 5 to 6, a hole gives pixels 4 to 6 and an outline just pixel 5.
    return IsHole() ? CImageRect(left - 1, top - 1, right, bottom) : CImageRect(left, top, right - 1, bottom - 1);
}

int CContour::GetSubtreeArea() const
{
    // Holes count negatively, so a 5 by 5 block with a 3 by 3 hole gives 25 - 9 = 16 black pixels.
    int area = area_;
    for (const CContour& descendant : GetDescendants())
        area += descendant.area_;
    return area;
}

CFixedNumber CContour::GetArcArea(int from, int to) const
{
    VSK_ASSERT(from != to && std::min(from, to) >= 0 && std::max(from, to) < GetPixelCount());
    // The arc begins and ends where the last step beside its end pixels begins.
    struct CArcEnd {
        CImagePoint corner;
        int64_t areaBefore = 0;
    };
    CArcEnd first;
    CArcEnd last;
    int64_t area = 0;
    ForEachStep([&](CImagePoint corner, Step step, int pixelIndex) {
        if (pixelIndex == from || pixelIndex == to)
            (pixelIndex == from ? first : last) = { corner, area };
        area += GetAreaOfStep(corner, step);
    });
    // When the arc passes the start of the contour, the difference of the running sums lacks
    // exactly the whole area. The chord then closes the figure as a trapezoid, doubled to stay in
    // integers.
    const int64_t alongArc = last.areaBefore - first.areaBefore + (to < from ? area_ : 0);
    const int64_t twiceAlongChord = int64_t{ last.corner.x - first.corner.x } * (first.corner.y + last.corner.y);
    return CFixedNumber::FromRaw(std::abs(2 * alongArc + twiceAlongChord) * (CFixedNumber::One / 2));
}

int CContour::GetLength() const
{
    if (!length_)
        length_ = Vsk::RoundDivideAwayFromZero(SumSubpixelsForward(0, GetPixelCount()), SubpixelsPerPixel);
    return *length_;
}

int CContour::GetLengthWithChildren() const
{
    int length = GetLength();
    for (const CContour& child : GetChildren())
        length += child.GetLength();
    return length;
}

int CContour::GetSubtreeLength() const
{
    int length = GetLength();
    for (const CContour& descendant : GetDescendants())
        length += descendant.GetLength();
    return length;
}

int CContour::GetArcLength(int from, int to) const
{
    const int count = GetPixelCount();
    VSK_ASSERT(std::min(from, to) >= 0 && std::max(from, to) < count);
    // With 10 pixels, going from 8 to 2 takes (2 - 8 + 10) % 10 = 4 moves. Equal ends give 0, not
    // the full length.
    return Vsk::RoundDivideAwayFromZero(SumSubpixelsForward(from, (to - from + count) % count), SubpixelsPerPixel);
}

int CContour::SumSubpixelsForward(int from, int count) const
{
    int sum = 0;
    for (int index = from; count > 0; --count) {
        const int next = index + 1 < GetPixelCount() ? index + 1 : 0;
        sum += GetLengthInSubpixels(pixels_[next] - pixels_[index]);
        index = next;
    }
    return sum;
}

CImageSegment CContour::GetFarthestPixels() const
{
    if (!farthestPixels_)
        farthestPixels_ = FindFarthestPixels();
    return *farthestPixels_;
}

CImageSegment CContour::FindFarthestPixels() const
{
    CImageSegment farthest{ pixels_.front(), pixels_.back() };
    const size_t count = pixels_.size();
    if (count <= 2)
        return farthest;
    // A pixel in the middle of a straight stretch cannot be an end of the longest chord.
    std::vector<CImagePoint> bends;
    int longest = -1;
    for (size_t index = 0; index < count; ++index) {
        const CImagePoint pixel = pixels_[index];
        // The tip of a thin stroke is kept: the contour turns back there, so the two differences
        // are opposite.
        if (pixel - pixels_[(index + count - 1) % count] == pixels_[(index + 1) % count] - pixel)
            continue;
        for (const CImagePoint earlier : bends) {
            if (const int length = GetLengthInSubpixels(pixel - earlier); length > longest) {
                longest = length;
                farthest = { pixel, earlier };
            }
        }
        bends.push_back(pixel);
    }
    return farthest;
}

bool CContour::ContainsPixel(CImagePoint pixel) const
{
    bool isInside = false;
    ForEachStep([&](CImagePoint corner, Step step, int) {
        const bool crossesRow =
            (step == Step::Down && corner.y == pixel.y) || (step == Step::Up && corner.y == pixel.y + 1);
        // Counts the vertical edges to the right of the pixel in its row; an odd number means
        // inside. For a lone pixel at x = 5 the edge at 6 counts and the edge at 5 does not.
        isInside ^= crossesRow && corner.x > pixel.x;
    });
    return isInside;
}

int CContour::CountTurnsInRect(const CImageRect& rect) const
{
    if (!GetPixelRect().Intersects(rect))
        return 0;
    int count = 0;
    CImagePoint corner = start_;
    bool wasInside = rect.Contains(corner);
    for (size_t index = 0; index + 1 < steps_.size(); ++index) {
        corner = corner + GetStepVector(steps_[index]);
        const bool isInside = rect.Contains(corner);
        // A step that both crosses the border and turns counts once.
        count += isInside != wasInside || (isInside && steps_[index] != steps_[index + 1]) ? 1 : 0;
        wasInside = isInside;
    }
    for (const CContour& child : GetChildren())
        count += child.CountTurnsInRect(rect);
    return count;
}

} // namespace Kestrel
