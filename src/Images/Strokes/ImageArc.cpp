/*
 * Cuts a stroke out of a copy of the cell and measures its two sides. A builder first finds for
 * each pixel of the part the distance to the nearest bound, and then keeps the cell pixels that
 * lie within about that distance of the part. The outline of what is left is followed from the
 * first pixel to the second and back, which gives the two sides, and their mean gives the course.
 * Each step builds on the result of the former, so the order is fixed.
 */
#include "Images/Strokes/ImageArc.h"

#include "Images/Cell/CellEditing.h"
#include "Images/Contours/CellContours.h"
#include "Images/Contours/PartPixels.h"
#include "Images/Geometry/RectConversion.h"

#include <cmath>

namespace Kestrel {

namespace {

constexpr int ShortestMeasuredSide = 8;
// Trained patterns depend on these very digits.
constexpr double Pi = 3.1415926535898;

// Finds the nearest pixel of a part for points that come in order, each of which bounds the search for the next.
class CNearestPixelTracker {
public:
    explicit CNearestPixelTracker(std::span<const CImagePoint> chain) : chain_(chain) {}

    CNearestPixel Find(CImagePoint point)
    {
        // The pixel found last is exactly this far from the new point, so the nearest one lies
        // below the bound, and the added 1 leaves room for that same pixel. The chain must not be
        // empty.
        last_ = FindNearestPixel(chain_, point, { last_.index, GetSquaredDistance(point, chain_[last_.index]) + 1 });
        return last_;
    }

private:
    std::span<const CImagePoint> chain_;
    CNearestPixel last_;
};

// The stroke along a part: how far each of its pixels is from the nearest bound.
class CArcBuilder {
public:
    CArcBuilder(const CSingleContourPart& part, const CMultipleContourParts& bounds);

    double GetMeanClearance() const;
    double GetGreatestClearance() const;
    void KeepStroke(CRecognizerImage& cell) const;

private:
    struct CClearance {
        int64_t squared = INT64_MAX;
        bool facesHole = false;
    };

    CImageRect rect_;
    // Must stay declared before the clearances, whose number is taken from it during construction.
    CPartPixels pixels_;
    std::vector<CClearance> clearances_;

    void AddBound(const CPartOfOneContour& bound);
};

CArcBuilder::CArcBuilder(const CSingleContourPart& part, const CMultipleContourParts& bounds)
    : rect_(part.GetRect()), pixels_(part), clearances_(pixels_.size())
{
    for (const CSingleContourPart& bound : bounds.GetSingleParts())
        AddBound(bound);
    for (const CConnectedContour& bound : bounds.GetWholeContours())
        AddBound(bound);
}

void CArcBuilder::AddBound(const CPartOfOneContour& bound)
{
    const CPartPixels boundPixels(bound);
    CNearestPixelTracker tracker(boundPixels);
    CScratchArray<int64_t> squared(pixels_.Count());
    for (int at = 0; at < pixels_.Count(); ++at)
        squared[at] = tracker.Find(pixels_[at]).squaredDistance;
    // Single peaks and pits are noise.
    for (int at = 1; at + 1 < pixels_.Count(); ++at) {
        // Each value is held between its neighbours, of which the left one is already smoothed: 9,
        // 25, 10 becomes 9, 10, 10. The two ends stay as measured.
        const auto [lesser, greater] = std::minmax(squared[at - 1], squared[at + 1]);
        squared[at] = std::clamp(squared[at], lesser, greater);
    }
    // Of equally near bounds the one added first stays, so a part of a contour goes before a whole
    // contour.
    for (int at = 0; at < pixels_.Count(); ++at)
        if (squared[at] < clearances_[at].squared)
            clearances_[at] = { squared[at], bound.GetContour()->IsHole() };
}

double CArcBuilder::GetMeanClearance() const
{
    // A double, because a clearance that no bound has lowered is INT64_MAX and would overflow an
    // integer sum.
    double sum = 0;
    for (const CClearance& clearance : clearances_)
        sum += clearance.squared;
    return std::sqrt(sum / pixels_.Count());
}

double CArcBuilder::GetGreatestClearance() const
{
    return std::sqrt(std::ranges::max(clearances_, {}, &CClearance::squared).squared);
}

// The stroke reaches one step beyond the clearance: a straight step toward a hole, else a diagonal one.
void CArcBuilder::KeepStroke(CRecognizerImage& cell) const
{
    const auto margin = static_cast<int>(std::ceil(GetGreatestClearance()));
    const CRect reach = ToExclusive(rect_).Inflated(margin, margin);
    CNearestPixelTracker tracker(pixels_);
    KeepPixels(cell, [&](CImagePoint point) {
        // Leaving out far points does the tracker no harm: a pixel found earlier still bounds the
        // next search.
        if (!reach.Contains(CPoint{ point.x, point.y }))
            return false;
        const CNearestPixel nearest = tracker.Find(point);
        const CClearance& clearance = clearances_[nearest.index];
        const double squaredStep = clearance.facesHole ? 1 : 2;
        // Tests distance <= clearance + step without roots. With a squared clearance of 9 and a
        // step of 1, a squared distance of 16 leaves 6, and 36 <= 36 passes; 17 leaves 7, and 49
        // fails.
        const double excess = nearest.squaredDistance - clearance.squared - squaredStep;
        return excess <= 0 || excess * excess <= 4 * squaredStep * clearance.squared;
    });
}

CMultipleContourParts GetRestAndHoles(const CSingleContourPart& part)
{
    CMultipleContourParts bounds = GetInnerContours(*part.GetContour());
    // From the end on to the start: the stretch of the contour that the part leaves out.
    bounds.AddSinglePart({ part.GetEndPixel(), part.GetStartPixel() });
    return bounds;
}

// Away from the pixel, over the farther half of the given number of steps.
int GetTangent(const CContourPixel& pixel, int steps)
{
    // If the contour is back at the same pixel, a shorter stretch is tried: 8 steps compare the
    // pixels 4 and 8 ahead, then those 2 and 4 ahead. Negative steps look back.
    for (;; steps /= 2) {
        VSK_ASSERT(steps != 0);
        const CImageVector way = pixel.GetPixelAhead(steps).GetPoint() - pixel.GetPixelAhead(steps / 2).GetPoint();
        if (way != CImageVector())
            return GetVectorAngle(way);
    }
}

// With the directions of its own way, from `from` to `to`.
CImageArc::CSide MeasureSide(const CContourPixel& from, const CContourPixel& to)
{
    CImageArc::CSide side;
    // A stroke that has fallen apart has no sides.
    if (from.GetContour() != to.GetContour()) {
        side.part = Vsk::MakeObject<CSingleContourPart>();
        return side;
    }
    side.part = Vsk::MakeObject<CSingleContourPart>(from, to);
    const int length = side.part->GetLength();
    side.length = length;
    if (length < ShortestMeasuredSide)
        return side;
    // With 40 pixels and a length of 40 the reach is 10. The halfway tangent then starts 20 - 7 =
    // 13 pixels in and spans the pixels 18 to 23, around the middle of the side.
    const int reach = length / 4;
    side.firstDirection = GetTangent(from, reach);
    // Looking back from the end gives the reverse of the travel, hence the half turn.
    side.secondDirection = NormalizeAngle(GetTangent(to, -reach) + 180);
    // The direction halfway tells which way round the side turns.
    const int halfway = GetTangent(from.GetPixelAhead(side.part->GetPixelCount() / 2 - 3 * reach / 4), reach);
    // Summed over two halves, because the end directions alone do not tell a turn of 270 from one
    // of -90.
    side.turn = GetAngleDifference(side.firstDirection, halfway) + GetAngleDifference(halfway, side.secondDirection);
    // The length over the turn in radians: 157 and 90 degrees give about 100. A side without a
    // turn would divide by zero and keeps its radius unmeasured.
    if (side.turn != 0)
        side.radius = side.length * 180 / (std::abs(side.turn) * Pi);
    return side;
}

// Between two lines, whichever way the second runs.
int GetMeanDirection(int one, int other)
{
    // Directions half a turn apart are the same line: 10 and 170 give (160 + 270) % 180 - 90 =
    // -20, so the mean is 10 - 10 = 0.
    return one + ((other - one + 270) % 180 - 90) / 2;
}

void MeasureSides(CImageArc& arc)
{
    // Both names refer to members of the arc, so the sides may trade places only at the very end.
    CImageArc::CSide& forth = arc.shortSide = MeasureSide(arc.firstPixel, arc.secondPixel);
    CImageArc::CSide& back = arc.longSide = MeasureSide(arc.secondPixel, arc.firstPixel);
    // This side was followed from the second pixel to the first, so its ends trade places here and
    // its directions and turn are reversed below.
    std::swap(back.firstDirection, back.secondDirection);
    arc.isValid = std::min(forth.length, back.length) >= ShortestMeasuredSide;
    if (arc.isValid) {
        back.firstDirection = NormalizeAngle(back.firstDirection + 180);
        back.secondDirection = NormalizeAngle(back.secondDirection + 180);
        back.turn = -back.turn;
    }
    if (back.length < forth.length)
        std::swap(arc.shortSide, arc.longSide);
}

CImageArc::CCourse GetMeanCourse(const CImageArc& arc)
{
    const CImageArc::CSide& shorter = arc.shortSide;
    const CImageArc::CSide& longer = arc.longSide;
    // If the stroke fell apart, both lengths are -1 and so is their mean, which thus still reads
    // as not measured.
    const double length = (shorter.length + longer.length) / 2;
    if (!arc.isValid)
        return { .length = length };
    return { .length = length,
             .radius = (shorter.radius + longer.radius) / 2,
             .firstDirection = GetMeanDirection(shorter.firstDirection, longer.firstDirection),
             .secondDirection = GetMeanDirection(shorter.secondDirection, longer.secondDirection),
             .turn = (shorter.turn + longer.turn) / 2 };
}

} // namespace

CImageArc::CImageArc(const CRecognizerImage& cell, const CSingleContourPart& part, const CMultipleContourParts& bounds)
{
    const CArcBuilder builder(part, bounds);
    // Leaving early keeps the image null, which is what IsEmpty() tests.
    if (!bounds.IsValid())
        return;
    const Vsk::CPtr<CRecognizerImage> stroke = cell.Clone();
    builder.KeepStroke(*stroke);
    if (stroke->IsEmpty())
        return;

    image = stroke;
    clearance = builder.GetMeanClearance();
    greatestClearance = builder.GetGreatestClearance();
    // The cut stroke has an outline of its own, so the ends of the part are sought anew on it.
    const CMultipleContourParts outlines = GetTopLevelContours(*GetContourImage(*stroke));
    firstPixel = outlines.GetClosestPixel(part.GetStartPixel().GetPoint());
    secondPixel = outlines.GetClosestPixel(part.GetEndPixel().GetPoint());
    MeasureSides(*this);
    mean = GetMeanCourse(*this);
}

CImageArc::CImageArc(const CRecognizerImage& cell, const CSingleContourPart& part)
    : CImageArc(cell, part, GetRestAndHoles(part))
{
}

} // namespace Kestrel
