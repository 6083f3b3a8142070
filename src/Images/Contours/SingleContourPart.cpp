/*
 * Answers geometric questions about a stretch of one closed contour by scanning its pixels from
 * start to end. The scans count offsets from the start; GetPixelCount and GetPoint alone know how
 * a stretch wraps past the contour's last pixel. The searches for a nearest pixel share
 * FindClosest and differ in the test they pass to it. A part without a contour yields an undefined
 * pixel or -1 in some methods, while others need a contour. Rectangle and length of a stretch are
 * computed on first use and kept.
 */
#include "Images/Contours/SingleContourPart.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace Kestrel {

namespace {

// The two axis directions between which the angle lies, the nearer one first.
std::pair<Step, Step> FindNearestSteps(int angle)
{
    // Expects an angle within -180..180. For 100 the size is 100, so the sides are Left and Down,
    // and Down comes first because 100 lies within 45..135.
    const int size = std::abs(angle);
    const Step horizontal = size <= 90 ? Step::Right : Step::Left;
    const Step vertical = angle > 0 ? Step::Down : Step::Up;
    return 45 < size && size <= 135 ? std::pair(vertical, horizontal) : std::pair(horizontal, vertical);
}

} // namespace

CPartOfOneContour::CPartOfOneContour(const CContour& contour, int start, int end)
    : contour_(contour), start_(start), end_(end)
{
    VSK_ASSERT(std::min(start, end) >= 0 && std::max(start, end) < contour.GetPixelCount());
}

int CPartOfOneContour::GetPixelCount() const
{
    // Both ends count. On a loop of 10 pixels, start 8 and end 2 give 2 - 8 + 1 + 10 = 5 pixels:
    // 8, 9, 0, 1, 2.
    const int loop = contour_->GetPixelCount();
    return end_ - start_ + 1 + (start_ > end_ ? loop : 0);
}

CImagePoint CPartOfOneContour::GetPoint(int offset) const
{
    const std::span<const CImagePoint> pixels = contour_->GetPixels();
    // One subtraction undoes one wrap, so the offset must stay below the loop's length.
    const size_t index = start_ + offset;
    return pixels[index < pixels.size() ? index : index - pixels.size()];
}

bool CPartOfOneContour::ContainsPoint(const CContourPixel& pixel) const
{
    if (!pixel.IsDefined() || pixel.GetContour() != contour_)
        return false;
    const int index = pixel.GetIndex();
    // A wrapped part is the union of two runs: from 8 to 2 it takes 9 and 1 but not 5.
    return start_ < end_ ? start_ <= index && index <= end_ : start_ <= index || index <= end_;
}

CFixedNumber CPartOfOneContour::GetExtent(int angle) const
{
    const CHeading heading(angle);
    int least = INT_MAX;
    int greatest = INT_MIN;
    for (int offset = 0, count = GetPixelCount(); offset < count; ++offset) {
        least = std::min(least, heading.Along(GetPoint(offset)));
        greatest = std::max(greatest, heading.Along(GetPoint(offset)));
    }
    // Dividing by the length of the unit vector takes its scale back out. The extent runs between
    // pixel positions, so a single pixel has extent 0.
    return CFixedNumber::FromDouble(static_cast<double>(greatest - least) / GetVectorLength(heading.GetUnit()));
}

CFixedNumber CPartOfOneContour::GetDistance(CImagePoint point) const
{
    // The start value is also a ceiling: a point farther away reports this distance.
    int least = INT16_MAX;
    for (int offset = 0, count = GetPixelCount(); offset < count; ++offset)
        least = std::min(least, GetLengthInSubpixels(GetPoint(offset) - point));
    return CFixedNumber::FromRatio(least, SubpixelsPerPixel);
}

CFixedNumber CPartOfOneContour::GetStrokeWidth() const
{
    if (!IsValid())
        return CFixedNumber(-1);
    // Length and area are those of the whole contour, so every stretch of it gets the same width.
    return SolveStrokeWidth(contour_->GetLengthWithChildren(), int64_t{ 4 } * contour_->GetSubtreeArea());
}

CContourPixel CPartOfOneContour::GetExtremePixelInRect(int angle, const CImageRect& rect) const
{
    CheckInterpreterArgument(angle != UndefinedAngle, "At least one direction is undefined.");
    const CHeading heading(angle);
    std::optional<int> best;
    bool isPassedTwice = false;
    for (int offset = 0, count = GetPixelCount(); offset < count; ++offset) {
        const CImagePoint pixel = GetPoint(offset);
        if (!rect.Contains(pixel))
            continue;
        // Only a strictly farther pixel replaces the best, so the first of equals wins. A new best
        // also clears the flag, which belonged to the old pixel.
        if (!best || heading.Along(pixel) > heading.Along(GetPoint(*best))) {
            best = offset;
            isPassedTwice = false;
        } else if (pixel == GetPoint(*best)) {
            isPassedTwice = true;
        }
    }
    if (!best)
        return {};
    return isPassedTwice ? FindPassFacing(GetPoint(*best), angle) : CContourPixel(*contour_, start_ + *best);
}

// Of the passes of the contour through a pixel of a thin stroke, the one on the side that faces the direction.
CContourPixel CPartOfOneContour::FindPassFacing(CImagePoint pixel, int angle) const
{
    // Tries the nearest side, the next one, then the opposite of the next. For 100 degrees that is
    // Down, Left, Right; if no contour runs along any of them, the call fails.
    const auto [nearest, next] = FindNearestSteps(NormalizeAngle(angle));
    for (const Step side : { nearest, next, TurnRight(next, 2) })
        if (const auto position = GetContourImage().FindContourPixel(pixel, side))
            return { *position->contour, position->index };
    VSK_FAIL();
}

template <class Predicate>
CContourPixel CPartOfOneContour::FindClosest(CImagePoint point, Predicate isEligible) const
{
    if (!IsValid())
        return {};
    std::optional<int> best;
    int64_t least = INT64_MAX;
    for (int offset = 0, count = GetPixelCount(); offset < count; ++offset) {
        // The distance is compared first, so the test runs only for pixels that would win. Of
        // equally near pixels the first from the start stays.
        if (const int64_t distance = GetSquaredDistance(point, GetPoint(offset));
            distance < least && isEligible(offset)) {
            best = offset;
            least = distance;
        }
    }
    return best ? CContourPixel(*contour_, start_ + *best) : CContourPixel();
}

CContourPixel CPartOfOneContour::GetClosestPixel(CImagePoint point) const
{
    return FindClosest(
        point, [](int) { return true; });
}

CContourPixel CPartOfOneContour::GetClosestPixelInSector(CImagePoint point, int fromAngle, int toAngle) const
{
    const CHeading from(fromAngle);
    const CHeading to(toAngle);
    // The sector runs through increasing angles. From 350 to 10 the turn is 20, so a pixel must
    // pass both sides; from 10 to 350 it is -20, and passing either side is enough. Equal angles
    // take in the whole plane.
    const bool isNarrow = NormalizeAngle(NormalizeAngle(toAngle) - NormalizeAngle(fromAngle)) > 0;
    return FindClosest(point, [&](int offset) {
        const bool isPastFirstSide = from.Across(GetPoint(offset) - point) >= 0;
        const bool isBeforeSecondSide = to.Across(GetPoint(offset) - point) <= 0;
        return isNarrow ? isPastFirstSide && isBeforeSecondSide : isPastFirstSide || isBeforeSecondSide;
    });
}

CContourPixel CPartOfOneContour::GetClosestPixelInDirection(CImagePoint point, int angle) const
{
    return FindClosest(
        point,
        [&](int offset) {
            const int direction = CContourPixel(*contour_, start_ + offset).GetDirection();
            // The difference is normalized again because two directions near 180 may be
            // numerically far apart: 170 and -170 differ by 340, which becomes -20 and passes.
            return direction != UndefinedAngle && std::abs(NormalizeAngle(direction - NormalizeAngle(angle))) <= 45;
        });
}

CContourPixel CPartOfOneContour::GetRayHit(CImagePoint point, int angle) const
{
    if (!IsValid())
        return {};
    const CHeading ray(angle);
    std::optional<int> best;
    int least = INT_MAX;
    int64_t previousAcross = 0;
    for (int offset = 0, count = GetPixelCount(); offset < count; ++offset) {
        const int along = ray.Along(GetPoint(offset) - point);
        const int across = ray.Across(GetPoint(offset) - point);
        // A diagonal step can jump over the line without a pixel close to it, as from 700 to -700,
        // so a change of sign counts too. The previous value starts at 0, so the first pixel can't
        // count as a crossing.
        const bool meetsLine = std::abs(across) < CFixedNumber::One / 2 || across * previousAcross < 0;
        if (meetsLine && along >= 0 && along < least) {
            best = offset;
            least = along;
        }
        previousAcross = across;
    }
    return best ? CContourPixel(*contour_, start_ + *best) : CContourPixel();
}

CImageRect CPartOfOneContour::GetPixelRect() const
{
    const CImageRect rect = GetRect();
    // The pixels along a hole already surround its white, so only an outline needs the margin.
    return contour_->IsHole() ? rect : CImageRect(rect.left - 1, rect.top - 1, rect.right + 1, rect.bottom + 1);
}

double CPartOfOneContour::CalculateEllipseDeviation() const
{
    const CImageRect rect = GetRect();
    // At least 1, so that a part one pixel wide or high doesn't divide by zero.
    const double width = std::max(1, rect.right - rect.left);
    const double height = std::max(1, rect.bottom - rect.top);
    double sum = 0;
    for (const CImagePoint pixel : contour_->GetPixels()) {
        const double x = (pixel.x - rect.left) / width - 0.5;
        const double y = (pixel.y - rect.top) / height - 0.5;
        // Scaled to the rectangle, the ellipse is the circle of radius 0.5, where x * x + y * y is
        // 0.25. The top-left corner, at (-0.5, -0.5), adds 0.25.
        sum += std::abs(x * x + y * y - 0.25);
    }
    return sum / contour_->GetPixelCount();
}

CSingleContourPart::CSingleContourPart(const CContourPixel& from, const CContourPixel& to)
    : CPartOfOneContour(*from.GetContour(), from.GetIndex(), to.GetIndex())
{
    VSK_ASSERT(from.GetContour() == to.GetContour());
}

bool CSingleContourPart::Intersects(const CSingleContourPart& other) const
{
    // The other part's start pixel needs no test of its own: if this part holds neither end of the
    // other, they can overlap only where the other covers this part whole, its end included.
    return contour_ == other.contour_
           && (ContainsPoint(other.GetStartPixel()) || ContainsPoint(other.GetEndPixel())
               || other.ContainsPoint(GetEndPixel()));
}

CImageRect CSingleContourPart::GetRect() const
{
    if (!rect_) {
        CImageRect rect = CImageRect::Undefined();
        for (int offset = 0, count = GetPixelCount(); offset < count; ++offset)
            rect = rect.Union(CImageRect::FromPoint(GetPoint(offset)));
        rect_ = rect;
    }
    return *rect_;
}

int CSingleContourPart::GetLength() const
{
    if (!length_)
        length_ = contour_->GetArcLength(start_, end_);
    return *length_;
}

} // namespace Kestrel
