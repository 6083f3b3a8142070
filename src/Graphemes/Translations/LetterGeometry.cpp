#include "Graphemes/Translations/LetterGeometry.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int Percent = 100;

CGeometryRange Subtract(CGeometryRange from, CGeometryRange to)
{
    return { to.low - from.high, to.high - from.low };
}

} // namespace

CGeometryDescription GetGeometryProduct(const CGeometryDescription& description, const CGeometryGroup& group)
{
    return { ProjectGeometry(description, group[0]), ProjectGeometry(description, group[1]),
             ProjectGeometry(description, group[2]) };
}

CGeometryDescription GetGeometryDifference(const CGeometryDescription& from, const CGeometryDescription& to)
{
    return { Subtract(from.baseLine, to.baseLine), Subtract(from.smallHeight, to.smallHeight),
             Subtract(from.capitalHeight, to.capitalHeight) };
}

int GetGeometryPenalty(int value, int scale, const CGeometryDescription& description, int weight)
{
    // A tenth of the scale, but no less than two pixels, or one in very small print.
    const int tolerance = std::max(scale >= 10 ? 2 * Percent : Percent, scale * Percent / 10);
    const int above = value * Percent - description.smallHeight.high * scale - tolerance;
    const int below = description.smallHeight.low * scale - tolerance - value * Percent;
    return (above > 0 ? above : std::max(below, 0)) * weight / Percent;
}

} // namespace Kestrel
