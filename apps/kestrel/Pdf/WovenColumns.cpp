#include "Pdf/WovenColumns.h"

#include <algorithm>
#include <climits>

namespace Kestrel {

std::optional<int> FindWovenColumns(std::span<const CLayerLine> lines)
{
    constexpr int MinPairs = 8;
    int gutterLeft = 0;
    int gutterRight = INT_MAX;
    int pairCount = 0;
    for (size_t index = 1; index < lines.size(); ++index) {
        const CLayerLine& left = lines[index - 1];
        const CLayerLine& right = lines[index];
        if (!left.IsRunningText() || !right.IsRunningText() || left.box.right >= right.box.left
            || ShiftBetween(left, right) > std::min(left.fontSize, right.fontSize))
            continue;
        ++pairCount;
        gutterLeft = std::max(gutterLeft, left.box.right);
        gutterRight = std::min(gutterRight, right.box.left);
    }
    return pairCount >= MinPairs && gutterLeft < gutterRight ? std::optional((gutterLeft + gutterRight) / 2)
                                                             : std::nullopt;
}

void PartColumns(std::span<CLayerLine> lines, int gutter)
{
    const auto isInLeft = [&](const CLayerLine& line) { return line.box.right <= gutter; };
    const auto runsAcross = [&](const CLayerLine& line) { return !isInLeft(line) && line.box.left < gutter; };
    for (auto first = lines.begin(); first != lines.end();) {
        const auto end = std::find_if(first, lines.end(), runsAcross);
        std::stable_partition(first, end, isInLeft);
        first = std::find_if_not(end, lines.end(), runsAcross);
    }
}

} // namespace Kestrel
