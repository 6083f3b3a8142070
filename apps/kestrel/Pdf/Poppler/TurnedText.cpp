/*
 * Converts between the page and a picture in which text of one course runs level. AddGlyph gathers
 * turned glyph boxes, Crop cuts them to the turned page, ShowOn moves the drawing so that the
 * bounds start at the origin, and ToPage takes places in that picture back. The course must stay
 * as it is once glyphs are added, since the bounds are measured in its turned frame.
 */
#include "Pdf/Poppler/TurnedText.h"

#include <GfxState.h>

#include <numbers>

namespace Kestrel {
namespace {

constexpr double AngleOfCourse = std::numbers::pi / 2 / CoursesPerQuarter;

// Exact for right angles, at which Poppler draws pictures faster.
CVector GetUnit(int course)
{
    // At 90 degrees std::cos gives about 6e-17, which the rounding makes 0.
    constexpr double Precision = 1e9;
    const double angle = course * AngleOfCourse;
    return { std::round(Precision * std::cos(angle)) / Precision, std::round(Precision * std::sin(angle)) / Precision };
}

// So that what runs along the unit vector runs across.
CVector Turn(double x, double y, CVector unit)
{
    return { x * unit.x + y * unit.y, y * unit.x - x * unit.y };
}

CRect Turn(const CRect& rect, CVector unit)
{
    const CVector middle = Turn((rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0, unit);
    // The result is the upright box around the turned one, so it grows at slanted courses: 100 by
    // 20 at 45 degrees becomes about 85 by 85.
    const double width = std::abs(rect.Width() * unit.x) + std::abs(rect.Height() * unit.y);
    const double height = std::abs(rect.Width() * unit.y) + std::abs(rect.Height() * unit.x);
    return { ToPixel(middle.x - width / 2), ToPixel(middle.y - height / 2), ToPixel(middle.x + width / 2),
             ToPixel(middle.y + height / 2) };
}

} // namespace

int FindCourse(CVector along)
{
    constexpr int Backwards = 2 * CoursesPerQuarter;
    const int course = static_cast<int>(std::lround(std::atan2(along.y, along.x) / AngleOfCourse));
    // atan2 can give -180 degrees as well as 180. Both become 312, so that text running backwards
    // has one course and not two.
    return course == -Backwards ? Backwards : course;
}

void CTurnedText::AddGlyph(const CRect& place, int size)
{
    ++glyphCount;
    bounds |= Turn(place, GetUnit(course)).Inflated(size, size);
}

void CTurnedText::Crop(CPoint pageSize)
{
    bounds &= Turn(CRect(0, 0, pageSize.x, pageSize.y), GetUnit(course));
}

void CTurnedText::ShowOn(GfxState& state) const
{
    const CVector unit = GetUnit(course);
    const auto& matrix = state.getCTM();
    const CVector rows = Turn(matrix[0], matrix[1], unit);
    const CVector columns = Turn(matrix[2], matrix[3], unit);
    const CVector origin = Turn(matrix[4], matrix[5], unit);
    state.setCTM(rows.x, rows.y, columns.x, columns.y, origin.x - bounds.left, origin.y - bounds.top);
}

CRect CTurnedText::ToPage(const CRect& part) const
{
    // The shift comes first because the bounds are in turned coordinates; only then can the turn
    // be undone.
    return Turn(part.Shifted(bounds.left, bounds.top), GetUnit(-course));
}

} // namespace Kestrel
