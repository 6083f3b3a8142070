/*
 * Measures and orients segments and lines, using the table-based lengths and angles of vectors.
 * The distance between two segments starts from the point where their lines cross, found in 64-bit
 * integers; parallel segments take a separate path. Where the crossing lies outside a segment, the
 * task shrinks to the distance from one end to the other segment. The segment's methods that
 * answer a number refuse undefined ends first.
 */
#include "Images/Geometry/ImageSegment.h"

#include "Images/Geometry/ImageRect.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace Kestrel {

namespace {

bool IsAcute(int direction, int otherDirection)
{
    // The difference is normalized too, so that 170 and -170 count as 20 degrees apart. Exactly 90
    // is not acute.
    return std::abs(NormalizeAngle(NormalizeAngle(direction) - otherDirection)) < 90;
}

int64_t Cross(CImageVector u, CImageVector v)
{
    // Zero for parallel vectors, positive when v is turned from u toward increasing angles. The
    // products are formed in 64 bits.
    return int64_t{ u.x } * v.y - int64_t{ u.y } * v.x;
}

int SignOfDot(CImageVector u, CImageVector v)
{
    const int64_t dot = int64_t{ u.x } * v.x + int64_t{ u.y } * v.y;
    return (dot > 0) - (dot < 0);
}

// Picks the nearest part of the segment by angles. If the point lies behind an end, that end is
// nearest; otherwise the perpendicular counts. For (0, 0)-(10, 0) and the point (13, 4), the view
// from the second end is not acute to the way back, so the answer is the length of (3, 4), 5.
int DistanceToSegment(CImagePoint point, const CImageSegment& segment)
{
    const auto [first, second] = segment;
    if (first == second)
        return GetVectorLength(point, first);
    // Besides being a shortcut, this keeps zero vectors away from GetVectorAngle below.
    if (point == first || point == second)
        return 0;
    const int direction = GetVectorAngle(second - first);
    if (!IsAcute(GetVectorAngle(point - first), direction))
        return GetVectorLength(first, point);
    if (!IsAcute(GetVectorAngle(point - second), direction + 180))
        return GetVectorLength(second, point);
    return std::abs(GetPerpendicularDeviation(point - first, direction));
}

int ParallelSegmentsDistance(CImageSegment one, CImageSegment other)
{
    const CImageVector along = one.second - one.first;
    const int side = SignOfDot(other.first - one.first, along);
    // The projections on the common direction are apart only if both ends of the other segment lie
    // on the same side of both ends of this one. Projections that merely touch give a zero and
    // count as overlapping.
    const bool projectionsApart = side != 0 && SignOfDot(other.first - one.second, along) == side
                                  && SignOfDot(other.second - one.second, along) == side
                                  && SignOfDot(other.second - one.first, along) == side;
    if (!projectionsApart)
        return std::abs(GetPerpendicularDeviation(other.second, other.first, one.first));
    if (along.x == 0) {
        // Only the vertical gap counts here.
        const int top = one.GetTopPoint().y;
        const int otherBottom = other.GetBottomPoint().y;
        return top < otherBottom ? other.GetTopPoint().y - one.GetBottomPoint().y : top - otherBottom;
    }
    // With the ends sorted by column, only two pairs of ends remain to choose from. Vertical
    // segments have no such order and were handled above. The swaps change the local copies, not
    // the caller's segments.
    for (CImageSegment* segment : { &one, &other })
        if (segment->first.x > segment->second.x)
            std::swap(segment->first, segment->second);
    return one.first.x < other.second.x ? GetVectorLength(one.second, other.first)
                                        : GetVectorLength(one.first, other.second);
}

// For a point on the segment's line: the end nearer to it, or nothing when it lies between the ends.
std::optional<CImagePoint> FindNearEnd(const CImageSegment& segment, CImagePoint point)
{
    const CImageVector toFirst = segment.first - point;
    const CImageVector toSecond = segment.second - point;
    // One coordinate is enough on a common line. The choice depends on the first end alone, so
    // that both ends are compared in the same coordinate.
    const int first = toFirst.x != 0 ? toFirst.x : toFirst.y;
    const int second = toFirst.x != 0 ? toSecond.x : toSecond.y;
    // Different signs put the point between the ends. For (2, 0)-(6, 0) and the point (9, 0) the
    // offsets are -7 and -3, so the second end is returned.
    if ((first > 0) != (second > 0))
        return std::nullopt;
    return std::abs(first) < std::abs(second) ? segment.first : segment.second;
}

} // namespace

CImagePoint CImageSegment::Interpolate(CFixedNumber fraction) const
{
    const CImageVector span = second - first;
    // Halves go up whatever the direction, so the middle of (0, 0)-(5, 0) and that of the reversed
    // segment are both at column 3.
    return first + CImageVector{ (fraction * span.x).Round(), (fraction * span.y).Round() };
}

CImageRect CImageSegment::GetBoundingRect() const
{
    return CImageRect::FromPoint(first).Union(CImageRect::FromPoint(second));
}

CFixedNumber CImageSegment::GetWidth() const
{
    CheckDefined();
    return CFixedNumber(std::abs(first.x - second.x));
}

CFixedNumber CImageSegment::GetHeight() const
{
    CheckDefined();
    return CFixedNumber(std::abs(first.y - second.y));
}

int CImageSegment::GetMaxX() const
{
    CheckDefined();
    return std::max(first.x, second.x);
}

int CImageSegment::GetDirection() const
{
    CheckDefined();
    // Going through the line also refuses a segment whose ends coincide.
    return CImageLine::FromPoints(first, second).GetDirection();
}

CFixedNumber CImageSegment::GetDistance(CImagePoint point) const
{
    point.CheckDefined();
    CheckDefined();
    return CFixedNumber(DistanceToSegment(point, *this));
}

CImageSegment CImageSegment::OrientTowards(int angle) const
{
    VSK_ASSERT(-180 <= angle && angle <= 180);
    // A segment at exactly 90 degrees to the angle is swapped, and a second call swaps it back.
    return IsAcute(GetVectorAngle(second - first), angle) ? *this : CImageSegment{ second, first };
}

void CImageSegment::CheckDefined() const
{
    first.CheckDefined();
    second.CheckDefined();
}

int GetSegmentsDistance(const CImageSegment& one, const CImageSegment& other)
{
    const CImageVector u = one.second - one.first;
    const CImageVector v = other.second - other.first;
    const int64_t determinant = Cross(u, v);
    if (determinant == 0)
        return ParallelSegmentsDistance(one, other);

    // Over the determinant, this is how far along the first segment the crossing lies. The sign
    // moves into the numerator so that the divisor is positive. For (0, 0)-(10, 0) and (4, -2)-(4,
    // 6) it is 32 over 80, which gives column 4.
    const int64_t numerator = Cross(other.second - one.first, v) * (determinant > 0 ? 1 : -1);
    const auto toCrossing = [&](int component) {
        return static_cast<int16_t>(Vsk::RoundDivideAwayFromZero(numerator * component, std::abs(determinant)));
    };
    const CImagePoint crossing = one.first + CImageVector{ toCrossing(u.x), toCrossing(u.y) };

    const std::optional<CImagePoint> end = FindNearEnd(one, crossing);
    const std::optional<CImagePoint> otherEnd = FindNearEnd(other, crossing);
    // The end farther from the crossing is measured against the whole other segment. A segment
    // that holds the crossing offers no end, and if neither does, the segments meet.
    if (end && (!otherEnd || GetVectorLength(*end, crossing) >= GetVectorLength(*otherEnd, crossing)))
        return DistanceToSegment(*end, other);
    return otherEnd ? DistanceToSegment(*otherEnd, one) : 0;
}

CImageLine CImageLine::FromPoints(CImagePoint from, CImagePoint toward)
{
    CheckInterpreterArgument(from != toward, "Line reference points should be different.");
    return { from, GetVectorAngle(toward - from) };
}

int CImageLine::GetDirection() const
{
    CheckInterpreterArgument(IsDefined(), "Line is undefined.");
    return direction_;
}

CFixedNumber CImageLine::GetSignedDistance(CImagePoint point) const
{
    point.CheckDefined();
    // GetDirection also refuses an undefined line.
    return CFixedNumber(GetPerpendicularDeviation(point - point_, GetDirection()));
}

CImageLine CImageLine::OrientTowards(int angle) const
{
    VSK_ASSERT(-180 <= angle && angle <= 180);
    // The constructor stores any direction, so it is normalized before the half turn is added, and
    // the sum once more.
    return IsAcute(direction_, angle) ? *this : CImageLine(point_, NormalizeAngle(NormalizeAngle(direction_) + 180));
}

} // namespace Kestrel
