/*
 * Gives every row of a line a weight per black pixel, which grows as the number of pixels allowed
 * to a speck there shrinks. The constructor fills the table from stroke width and x-height, and
 * Weigh sums an object's pixels through it.
 */
#include "Lines/Measures/WeightProfile.h"

#include <climits>

namespace Kestrel {

CWeightProfile::CWeightProfile(int rowCount, const CLineParams& line, Vsk::rational strokeWidth, bool expectsFullStops)
{
    const int h = line.xHeight;
    // An allowance is the number of pixels that make up the heaviest speck.
    int bodyAllowance = std::max(1, (strokeWidth * strokeWidth).Round());
    // Without a special text type the allowance falls to two thirds, and at most to the square of
    // a fifth of the x-height: 9 pixels at an x-height of 20 become min(6, 16) = 6.
    if (!line.textType.HasAny(SpecialTextTypes))
        bodyAllowance = std::max(1, std::min((2 * bodyAllowance + 1) / 3, (h / 5) * (h / 5)));
    const int baseAllowance = expectsFullStops ? (bodyAllowance + 1) / 2 : bodyAllowance;
    bodyWeightLimit_ = 3 * bodyAllowance;

    weights_.resize(rowCount);
    for (int row = 0; row < rowCount; ++row) {
        const int depth = row - line.baseLine;
        const bool isOutside = depth < -3 * h / 2 || depth >= h / 4;
        const int allowance = isOutside ? bodyWeightLimit_ : depth < -h / 4 ? bodyAllowance : baseAllowance;
        weights_[row] = Vsk::CeilDivide(SpeckWeight, allowance);
    }
}

int CWeightProfile::Weigh(int firstRow, std::span<const int> rowPixels) const
{
    const int lastRow = static_cast<int>(weights_.size()) - 1;
    std::int64_t sum = 0;
    for (int row = firstRow; const int pixels : rowPixels)
        sum += pixels * weights_[std::clamp(row++, 0, lastRow)];
    return static_cast<int>(std::min<std::int64_t>(sum, INT_MAX));
}

} // namespace Kestrel
