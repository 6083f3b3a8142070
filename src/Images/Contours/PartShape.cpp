/*
 * Measures the shape of a contour part: how far it strays from its hull or chord, which line fits
 * it, where its main row or column lies, and how near it comes to another part. Deviations stay in
 * subpixels until the result is turned into pixels. The hull is a chain of links from the last
 * pixel back to the first, and the stretches between linked pixels are the bays whose depths
 * count. Nearness is measured between contour pixels or between corners, with one pair search for
 * both.
 */
#include "Images/Contours/PartShape.h"

#include "Images/Contours/PartPixels.h"

#include <cmath>

namespace Kestrel {

namespace {

// Links each pixel to the one before it on the hull of the pixels so far.
void LinkHull(const CPartPixels& pixels, Turn hullTurn, std::span<int> previous)
{
    const auto isConvex = [&](int before, int at, int after) {
        return (GetTurn(pixels[before], pixels[at], pixels[after]) >= 0) == (hullTurn == Turn::Clockwise);
    };
    // Entries 0 and 1 are not written here and have to be 0 on entry: pixel 0 always stays on the
    // hull, and pixel 1 links to it.
    for (int next = 2; next < pixels.Count(); ++next) {
        int vertex = next - 1;
        // The turn at the last pixel must be convex both from its hull link and from the pixel
        // just before it; otherwise the links are followed back to a convex turn or to pixel 0.
        // For a clockwise hull, (0, 0), (1, 1), (2, 0) turn the other way in the middle, so pixel
        // 2 links to pixel 0 and leaves a bay one pixel deep.
        if (!isConvex(previous[vertex], vertex, next) || !isConvex(vertex - 1, vertex, next))
            do {
                vertex = previous[vertex];
            } while (vertex != 0 && !isConvex(previous[vertex], vertex, next));
        previous[next] = vertex;
    }
}

// How far pixels stray from the way between the first and the last of them, in subpixels.
struct CStray {
    int left = 0;
    int right = 0;
};

CStray MeasureStray(std::span<const CImagePoint> pixels)
{
    // Needs two different ends, or the chord has no angle; the callers handle coinciding ends
    // themselves.
    const int chord = GetVectorAngle(ToSubpixels(pixels.back() - pixels.front()));
    CStray stray;
    for (const CImagePoint pixel : pixels.subspan(1, pixels.size() - 2)) {
        const int deviation = GetPerpendicularDeviation(ToSubpixels(pixel - pixels.front()), chord);
        stray = { std::max(stray.left, -deviation), std::max(stray.right, deviation) };
    }
    return stray;
}

// In subpixels. The bay includes the two pixels of the hull that bound it.
int GetBayDepth(std::span<const CImagePoint> bay)
{
    if (bay.size() <= 2)
        return 0;
    if (bay.front() != bay.back()) {
        const CStray stray = MeasureStray(bay);
        return std::max(stray.left, stray.right);
    }
    // A bay that returns to its first pixel has no chord, so the distance from that pixel serves
    // as the depth.
    int depth = 0;
    for (const CImagePoint pixel : bay)
        depth = std::max(depth, GetLengthInSubpixels(pixel - bay.front()));
    return depth;
}

CFixedNumber GetChordDeviation(const CSingleContourPart& part, int CStray::*side)
{
    const CPartPixels pixels(part);
    // Without a chord both sides get half the length, the farthest that a part returning to its
    // start can reach: a length of 10 gives 5.
    if (pixels.front() == pixels.back())
        return CFixedNumber::FromRatio(part.GetLength(), 2);
    return FromSubpixels(MeasureStray(pixels).*side);
}

// A steep part is fitted as x of y, and any other as y of x. Zero when the pixels show no direction.
CImageVector FitDirection(std::span<const CImagePoint> pixels, bool isSteep)
{
    int64_t sumX = 0;
    int64_t sumY = 0;
    int64_t sumOfSquares = 0;
    int64_t sumOfProducts = 0;
    for (const CImagePoint pixel : pixels) {
        const auto [x, y] = pixel - pixels.front();
        sumX += x;
        sumY += y;
        sumOfSquares += isSteep ? y * y : x * x;
        sumOfProducts += x * y;
    }
    const auto count = static_cast<double>(pixels.size());
    const auto sum = static_cast<double>(isSteep ? sumY : sumX);
    const double variance = count * sumOfSquares - sum * sum;
    const double covariance = count * sumOfProducts - static_cast<double>(sumX) * sumY;
    // Only the leading bits decide the angle.
    const int excessBits = std::max(0, std::ilogb(std::max({ variance, std::abs(covariance), 1.0 })) - 29);
    // A greater value of 2^40 loses 11 bits and becomes 2^29, so both fit an int, and the common
    // shift keeps their ratio. The 1.0 above spares ilogb a zero when both values are 0.
    const auto along = static_cast<int>(std::ldexp(variance, -excessBits));
    const auto across = static_cast<int>(std::ldexp(covariance, -excessBits));
    return isSteep ? CImageVector{ across, along } : CImageVector{ along, across };
}

using Coordinate = int16_t CImagePoint::*;

// The value of `across` at which the part makes most of its steps in `along`, if they are enough. Of two neighbouring
// values with about as many steps, the way in which the part runs decides.
std::optional<int> FindMainPosition(const CSingleContourPart& part, CFixedNumber share, Coordinate across,
                                    Coordinate along)
{
    const CPartPixels pixels(part);
    const CImageRect rect = part.GetRect();
    const CImagePoint least(rect.left, rect.top);
    const CImagePoint greatest(rect.right, rect.bottom);
    CScratchArray<int> steps(greatest.*across - least.*across + 1);
    // A step belongs to the value at which it starts, and the array has to begin with zeros.
    for (int index = 0; index + 1 < pixels.Count(); ++index)
        steps[pixels[index].*across - least.*across] += pixels[index].*along != pixels[index + 1].*along ? 1 : 0;

    const auto peak = static_cast<int>(std::ranges::max_element(steps) - steps.begin());
    // For a peak of 10 a neighbour is high from 9 steps on. If both neighbours are high, the part
    // spreads over three values and has no main one.
    const auto isHigh = [&](int at) { return at >= 0 && at < std::ssize(steps) && steps[at] > 4 * steps[peak] / 5; };
    const int first = isHigh(peak - 1) ? peak - 1 : peak;
    const int last = isHigh(peak + 1) ? peak + 1 : peak;
    if (last - first == 2)
        return std::nullopt;
    const int64_t count = steps[first] + (last != first ? steps[last] : 0);
    // The steps are compared with the extent of the part. With a share of 0.5 and an extent of 20
    // rows, two neighbouring columns with 6 and 5 steps pass, since 11 is not below 10.
    if (count * CFixedNumber::One < int64_t{ share.Raw() } * (greatest.*along - least.*along))
        return std::nullopt;
    // Of two columns, a part that runs up takes the left one, and any other the right one.
    return least.*across + (pixels.front().*along > pixels.back().*along ? first : last);
}

CFixedNumber GetMean(const CSingleContourPart& part, Coordinate coordinate)
{
    const CPartPixels pixels(part);
    int64_t sum = 0;
    for (const CImagePoint pixel : pixels)
        sum += pixel.*coordinate;
    return CFixedNumber::FromRaw(sum * CFixedNumber::One / pixels.Count());
}

struct CNearestPair {
    int first = 0;
    int second = 0;
};

CNearestPair FindNearestPair(std::span<const CImagePoint> first, std::span<const CImagePoint> second)
{
    CNearestPair pair;
    CNearestPixel best;
    // The best distance so far limits each search. Its result replaces `best` in any case, so it
    // must not come back with a greater distance. Of equally near pairs the first stays, and
    // nothing can beat a distance of 0.
    for (int index = 0; index < std::ssize(first) && best.squaredDistance > 0; ++index) {
        const CNearestPixel nearest = FindNearestPixel(second, first[index], best);
        if (nearest.squaredDistance < best.squaredDistance)
            pair = { index, nearest.index };
        best = nearest;
    }
    return pair;
}

// The corners through which a part runs, each with the step that leaves it.
class CPartCorners {
public:
    explicit CPartCorners(const CSingleContourPart& part)
    {
        const CContour& contour = *part.GetContour();
        const int start = part.GetStartIndex();
        const int end = part.GetEndPixel().GetIndex();
        if (start < end) {
            Collect(contour, start, end, true);
        } else {
            // The contour may end with more corners of the pixel that it started with.
            Collect(contour, start, contour.GetPixelCount() + 1, true);
            // In a contour of 10 pixels, a part from 7 to 2 takes the corners from 7 to the end
            // and then those from 0 to 2. The join at pixel 0 lies inside the part, so its corner
            // counts whatever its step.
            Collect(contour, 0, end, false);
        }
    }

    std::span<const CImagePoint> GetCorners() const { return corners_; }
    Step GetStep(int index) const { return steps_[index]; }
    // On the left hand of the step.
    CImagePoint GetWhitePixel(int index) const { return GetPixelOfStep(corners_[index], TurnRight(steps_[index], -1)); }
    // That of this corner, or of the one before it if that is nearer to the target.
    CImagePoint GetWhitePixelNear(int index, CImagePoint target) const
    {
        const CImagePoint own = GetWhitePixel(index);
        const CImagePoint earlier = GetWhitePixel(std::max(index - 1, 0));
        return GetSquaredDistance(earlier, target) < GetSquaredDistance(own, target) ? earlier : own;
    }

private:
    std::vector<CImagePoint> corners_;
    std::vector<Step> steps_;

    // A corner lies between two pixels of the contour. At either end of the part it counts only when the contour leaves
    // it backward: to the left or up.
    void Collect(const CContour& contour, int from, int to, bool startsPart)
    {
        int before = -1;
        contour.ForEachStep([&](CImagePoint corner, Step step, int after) {
            const bool isInside = from <= before && before < to;
            // One pixel can have several corners; `before < from` picks the one through which the
            // contour enters the first pixel. The later ones have the pixel itself before them and
            // count as inside.
            const bool isFirst = before < from && after == from;
            const bool isLast = before == to;
            const bool leavesBackward = step == Step::Left || step == Step::Up;
            if (isInside || (isFirst && !startsPart) || ((isFirst || isLast) && leavesBackward)) {
                corners_.push_back(corner);
                steps_.push_back(step);
            }
            before = after;
        });
    }
};

constexpr CImageLine NoLine(CImagePoint::Undefined(), 0);

} // namespace

CFixedNumber GetHullDeviation(const CSingleContourPart& part, Turn hullTurn, CFixedNumber tolerance)
{
    CheckInterpreterArgument(tolerance == NoTolerance || tolerance.Raw() >= 0, "The tolerance is negative.");
    const CPartPixels pixels(part);
    CScratchArray<int> previous(pixels.Count());
    LinkHull(pixels, hullTurn, previous);

    const int64_t toleratedDepth = Vsk::RoundDivide(int64_t{ tolerance.Raw() } * SubpixelsPerPixel, CFixedNumber::One);
    int total = 0;
    // A part of one pixel has no bays and gives 0. With bays 3, 1 and 2 pixels deep, NoTolerance
    // gives the greatest depth, 3, while a tolerance of 1 gives the sum of the depths above it, 3
    // + 2 = 5.
    for (int vertex = pixels.Count() - 1; vertex > 0; vertex = previous[vertex]) {
        const int depth = GetBayDepth(pixels.subspan(previous[vertex], vertex - previous[vertex] + 1));
        if (tolerance == NoTolerance)
            total = std::max(total, depth);
        else if (depth > toleratedDepth)
            total += depth;
    }
    return FromSubpixels(total);
}

CFixedNumber GetHullDeviation(const CConnectedContour& contour, CFixedNumber tolerance)
{
    if (contour.GetPixelCount() == 1)
        return {};
    // LinkHull keeps the first pixel on the hull whatever follows, so the part has to start at an
    // extreme pixel. It runs from there round to the pixel just behind. For a hole the convex turn
    // is the opposite one.
    const CContourPixel onHull = contour.GetExtremePixel(0);
    const Turn convex = contour.GetContour()->IsHole() ? Turn::CounterClockwise : Turn::Clockwise;
    return GetHullDeviation(CSingleContourPart(onHull, onHull.GetPixelBehind(1)), convex, tolerance);
}

CFixedNumber GetNegativeChordDeviation(const CSingleContourPart& part)
{
    return GetChordDeviation(part, &CStray::left);
}

CFixedNumber GetPositiveChordDeviation(const CSingleContourPart& part)
{
    return GetChordDeviation(part, &CStray::right);
}

CFixedNumber GetChordArea(const CSingleContourPart& part)
{
    // A part that ends at its starting pixel is refused too, unless it has no length, because both
    // deviations are then half its length.
    CheckInterpreterArgument(GetNegativeChordDeviation(part).Raw() == 0 || GetPositiveChordDeviation(part).Raw() == 0,
                             "The part crosses its chord.");
    return part.GetContour()->GetArcArea(part.GetStartIndex(), part.GetEndPixel().GetIndex());
}

int GetRegressionAngle(const CSingleContourPart& part)
{
    const CPartPixels pixels(part);
    if (pixels.Count() == 1)
        return UndefinedAngle;
    if (pixels.front() == pixels.back()) {
        const CImageVector fitted = FitDirection(pixels, false);
        return GetVectorAngle(fitted != CImageVector() ? fitted : pixels[1] - pixels[0]);
    }
    const int chord = GetVectorAngle(pixels.back() - pixels.front());
    // A chord steeper than 45 degrees is fitted as x of y, since a vertical part has no variance
    // in x to divide by.
    const CImageVector fitted = FitDirection(pixels, 45 < std::abs(chord) && std::abs(chord) < 135);
    const int angle = fitted != CImageVector() ? GetVectorAngle(fitted) : chord;
    // The fitted vector points right or down whichever way the part runs, so the chord supplies
    // the sense: with a chord of -170 degrees and a fit of 5, the two are more than 90 apart, and
    // 5 + 180 becomes -175.
    return std::abs(NormalizeAngle(angle - chord)) > 90 ? NormalizeAngle(angle + 180) : angle;
}

CImageLine GetRegressionLine(const CSingleContourPart& part)
{
    const int angle = GetRegressionAngle(part);
    int normal = NormalizeAngle(angle + 90);
    if (normal <= -90 || normal > 90)
        normal = NormalizeAngle(normal + 180);

    // The line's point is the foot of the perpendicular from the corner of the contour.
    const CPartPixels pixels(part);
    const CImageRect rect = part.GetContour()->GetPixelRect();
    const CImagePoint corner(rect.left, rect.top);
    int64_t sum = 0;
    // The mean projection on the normal is the distance of the line from the corner. At an angle
    // of 0 the normal is 90, and pixels that lie 4 rows below the corner on average put the point
    // at the corner plus (0, 4).
    for (const CImagePoint pixel : pixels)
        sum += ProjectInSubpixels(pixel - corner, normal);
    const auto toPixels = [&](int component) {
        const int64_t divisor = int64_t{ pixels.Count() } * SubpixelsPerPixel * CFixedNumber::One;
        return static_cast<int>(Vsk::RoundDivideAwayFromZero(component * sum, divisor));
    };
    return { corner + CImageVector{ toPixels(GetCosine(normal)), toPixels(GetSine(normal)) }, angle };
}

CImageLine GetMainVerticalLine(const CSingleContourPart& part, CFixedNumber share)
{
    const std::optional<int> column = FindMainPosition(part, share, &CImagePoint::x, &CImagePoint::y);
    return column ? CImageLine({ *column, part.GetContourImage().GetCornerRect().top }, 90) : NoLine;
}

CImageLine GetMainHorizontalLine(const CSingleContourPart& part, CFixedNumber share)
{
    const std::optional<int> row = FindMainPosition(part, share, &CImagePoint::y, &CImagePoint::x);
    return row ? CImageLine({ part.GetContourImage().GetCornerRect().left, *row }, 0) : NoLine;
}

CFixedNumber GetMeanX(const CSingleContourPart& part)
{
    // Makes the mean relative to the corner of the image, as the pixels have coordinates of their
    // own origin.
    return GetMean(part, &CImagePoint::x) - CFixedNumber(part.GetContourImage().GetCornerRect().left);
}

CFixedNumber GetMeanY(const CSingleContourPart& part)
{
    return GetMean(part, &CImagePoint::y) - CFixedNumber(part.GetContourImage().GetCornerRect().top);
}

CImageSegment FindClosestPoints(const CPartOfOneContour& first, const CPartOfOneContour& second)
{
    const CPartPixels from(first);
    const CPartPixels to(second);
    const CNearestPair pair = FindNearestPair(from, to);
    return { from[pair.first], to[pair.second] };
}

CImageSegment GetClosestSegmentBetweenParts(const CSingleContourPart& first, const CSingleContourPart& second)
{
    const CPartCorners from(first);
    const CPartCorners to(second);
    VSK_ASSERT(!from.GetCorners().empty() && !to.GetCorners().empty());
    const CNearestPair pair = FindNearestPair(from.GetCorners(), to.GetCorners());
    CImageSegment segment{ from.GetWhitePixel(pair.first), to.GetWhitePixel(pair.second) };
    // When both steps go down, the white pixels stay as chosen. Otherwise each side may move to
    // the white pixel of the corner before. The second choice measures to the first one already
    // made, so the order of the two assignments matters.
    if (from.GetStep(pair.first) != Step::Down || to.GetStep(pair.second) != Step::Down) {
        segment.first = from.GetWhitePixelNear(pair.first, segment.second);
        segment.second = to.GetWhitePixelNear(pair.second, segment.first);
    }
    return segment;
}

CContourPixel GetPixelAt(const CSingleContourPart& part, CFixedNumber fraction)
{
    CheckInterpreterArgument(fraction.Raw() >= 0 && fraction <= CFixedNumber(1), "The fraction lies outside 0..1.");
    // The fraction applies to the steps between pixels, so 0 gives the first pixel and 1 the last:
    // of 11 pixels, 0.5 gives the one 5 ahead of the start.
    return part.GetStartPixel().GetPixelAhead((fraction * (part.GetPixelCount() - 1)).Round());
}

} // namespace Kestrel
