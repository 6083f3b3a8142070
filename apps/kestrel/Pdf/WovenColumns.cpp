#include "Pdf/LayerSteps.h"

#include <algorithm>
#include <climits>
#include <unicode/uchar.h>

namespace Kestrel {

void PartWovenColumns(std::span<CLayerLine> lines)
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
    // What goes over both columns finds its place later, as it stands over some of their lines.
    if (excessOfTexts >= MinExcess && gutterLeft < gutterRight)
        std::ranges::stable_partition(
            lines, [&](const CLayerLine& line) { return 2 * line.box.right <= gutterLeft + gutterRight; });
}

} // namespace Kestrel
