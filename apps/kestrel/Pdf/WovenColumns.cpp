#include "Pdf/LayerSteps.h"

#include <algorithm>
#include <climits>
#include <unicode/uchar.h>

namespace Kestrel {

namespace {

std::optional<int> FindWovenColumns(std::span<const CLayerLine> lines)
{
    constexpr int MinExcess = 8;
    int gutterLeft = 0;
    int gutterRight = INT_MAX;
    int excessOfTexts = 0;
    for (size_t index = 1; index < lines.size(); ++index) {
        const CLayerLine& left = lines[index - 1];
        const CLayerLine& right = lines[index];
        if (!left.IsRunningText() || !right.IsRunningText() || left.box.right >= right.box.left)
            continue;
        // A cell of a table mostly begins with a capital, a line of a text does not.
        const bool areCells = AreInOneRow(left, right) && u_isupper(right.glyphs.front().character->code);
        excessOfTexts += areCells ? -1 : 1;
        gutterLeft = std::max(gutterLeft, left.box.right);
        gutterRight = std::min(gutterRight, right.box.left);
    }
    return excessOfTexts >= MinExcess && gutterLeft < gutterRight ? std::optional((gutterLeft + gutterRight) / 2)
                                                                  : std::nullopt;
}

} // namespace

void PartWovenColumns(std::span<CLayerLine> lines)
{
    const std::optional<int> gutter = FindWovenColumns(lines);
    if (!gutter)
        return;
    const auto isInLeft = [&](const CLayerLine& line) { return line.box.right <= *gutter; };
    const auto runsAcross = [&](const CLayerLine& line) { return !isInLeft(line) && line.box.left < *gutter; };
    for (auto first = lines.begin(); first != lines.end();) {
        const auto end = std::find_if(first, lines.end(), runsAcross);
        std::stable_partition(first, end, isInLeft);
        first = std::find_if_not(end, lines.end(), runsAcross);
    }
}

} // namespace Kestrel
