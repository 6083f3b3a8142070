#include "Graphemes/Translations/LetterGeometry.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr int Percent = 100;

CGeometryRange Multiply(CGeometryRange factor, CGeometryRange operand)
{
    return { factor.low * (factor.low > 0 ? operand.low : operand.high) / Percent,
             factor.high * (factor.high > 0 ? operand.high : operand.low) / Percent };
}

CGeometryRange Project(const CGeometryDescription& description, const CGeometryDescription& measure)
{
    const CGeometryRange base = Multiply(description.baseLine, measure.baseLine);
    const CGeometryRange small = Multiply(description.smallHeight, measure.smallHeight);
    const CGeometryRange capital = Multiply(description.capitalHeight, measure.capitalHeight);
    return { base.low + small.low + capital.low, base.high + small.high + capital.high };
}

CGeometryRange Subtract(CGeometryRange from, CGeometryRange to)
{
    return { to.low - from.high, to.high - from.low };
}

} // namespace

CGeometryDescription GetGeometryProduct(const CGeometryDescription& description, const CGeometryGroup& group)
{
    return { Project(description, group[0]), Project(description, group[1]), Project(description, group[2]) };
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
