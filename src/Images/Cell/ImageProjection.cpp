/*
 * Measures how far the black of an image reaches along a direction, and from two such extents how
 * well one cell lies within another.
 */
#include "Images/Cell/ImageProjection.h"

#include "Images/Geometry/Angles.h"

#include <algorithm>

namespace Kestrel {

namespace {

constexpr int One = 1024;

} // namespace

CProjection ProjectRLEImage(const CRLEImage& image, int angle)
{
    const int sine = GetSine(angle);
    const int cosine = GetCosine(angle);
    CProjection projection{ .minimum = image.Width() * cosine + image.Height() * sine, .maximum = 0 };
    for (const CRLERow& row : image.Rows()) {
        if (row.empty())
            continue;
        // Along a row the projection changes steadily with x, so the two outermost ends of its ink
        // suffice.
        for (const int x : { row.front().start, row.back().end }) {
            projection.minimum = std::min(projection.minimum, row.y * sine + x * cosine);
            projection.maximum = std::max(projection.maximum, row.y * sine + x * cosine);
        }
    }
    return projection;
}

int GetProjectionContainmentScore(int angle, const CRecognizerImage& reference, const CRecognizerImage& other)
{
    if (reference.IsEmpty() || other.IsEmpty())
        return One / 2;
    const int offset = (other.Rect().left - reference.Rect().left) * GetCosine(angle)
                       + (other.Rect().top - reference.Rect().top) * GetSine(angle);
    const CProjection outer = ProjectRLEImage(reference.GetImage(), angle);
    const CProjection inner = ProjectRLEImage(other.GetImage(), angle);
    // It takes 64 bits because the margin, already in 1/1024, is multiplied by 1024 again. With a
    // reference 99 pixels long, a margin of 10 pixels gives 1024 - 5 * 102 = 514, and 10 pixels
    // sticking out give 1534.
    const std::int64_t margin =
        std::min(outer.maximum - (offset + inner.maximum), offset + inner.minimum - outer.minimum);
    return std::max(One - 5 * static_cast<int>(margin * One / (outer.maximum - outer.minimum + One)), 0);
}

} // namespace Kestrel
