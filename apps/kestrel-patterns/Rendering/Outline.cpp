/*
 * Measures, splits, transforms and joins outlines kept as points, one curve tag for each point,
 * and the index of the last point of each contour. The transforms change the points in place,
 * while whatever adds points extends the tags and contour ends with them. Contour ends count from
 * the start of the whole outline, so splitting and joining have to renumber them.
 */
#include "Rendering/Outline.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>

namespace Kestrel {

COutlineBox COutline::GetBox() const
{
    if (points.empty())
        return {};
    // Starting from a point rather than from zero keeps the origin out of the box. Control points
    // count too, so the box can be larger than the curve.
    COutlineBox box{ points[0].x, points[0].y, points[0].x, points[0].y };
    for (const auto [x, y] : points)
        box = { std::min(box.left, x), std::min(box.bottom, y), std::max(box.right, x), std::max(box.top, y) };
    return box;
}

std::vector<COutline> COutline::SplitContours() const
{
    std::vector<COutline> contours;
    int first = 0;
    for (const int last : contourEnds) {
        // Ends are inclusive: with ends 3 and 7, the second contour takes points 4 to 7 and its
        // own end becomes 3.
        contours.push_back({ { points.begin() + first, points.begin() + last + 1 },
                             { pointKinds.begin() + first, pointKinds.begin() + last + 1 },
                             { static_cast<short>(last - first) } });
        first = last + 1;
    }
    return contours;
}

void COutline::Move(float dx, float dy)
{
    for (COutlinePoint& point : points)
        point = { point.x + dx, point.y + dy };
}

void COutline::Scale(float xFactor, float yFactor)
{
    for (COutlinePoint& point : points)
        point = { point.x * xFactor, point.y * yFactor };
    advance *= xFactor;
}

void COutline::Shear(float slant)
{
    for (COutlinePoint& point : points)
        point.x += point.y * slant;
}

void COutline::Rotate(float radians)
{
    const float sine = std::sin(radians);
    const float cosine = std::cos(radians);
    for (COutlinePoint& point : points)
        point = { point.x * cosine - point.y * sine, point.x * sine + point.y * cosine };
}

void COutline::Append(const COutline& other, float x)
{
    // Must come before the points are added, since their count so far is the shift for the other's
    // ends.
    for (const short end : other.contourEnds)
        contourEnds.push_back(static_cast<short>(points.size() + end));
    for (const COutlinePoint point : other.points)
        points.push_back({ point.x + x, point.y });
    pointKinds.insert(pointKinds.end(), other.pointKinds.begin(), other.pointKinds.end());
    advance = x + other.advance;
}

void COutline::AddPolygon(const std::vector<COutlinePoint>& corners)
{
    points.insert(points.end(), corners.begin(), corners.end());
    pointKinds.resize(points.size(), FT_CURVE_TAG_ON);
    contourEnds.push_back(static_cast<short>(points.size() - 1));
}

void COutline::AddRectangle(const COutlineBox& box)
{
    AddPolygon({ { box.left, box.bottom }, { box.left, box.top }, { box.right, box.top }, { box.right, box.bottom } });
}

void COutline::AddDisc(COutlinePoint centre, float radius)
{
    // Four conic arcs whose control points are the corners of the enclosing square are round enough for a dot.
    AddRectangle({ centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius });
    // The rectangle's corners are the last four points, so earlier contours keep their tags.
    std::fill(pointKinds.end() - 4, pointKinds.end(), FT_CURVE_TAG_CONIC);
}

} // namespace Kestrel
