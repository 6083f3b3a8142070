/*
 * Finds large capitals that later lines stand beside, marks them and moves each to just before the
 * first such line. The lines must have been measured, and none may be without glyphs.
 */
#include "Pdf/LayerSteps.h"

#include <limits>
#include <unicode/uchar.h>

namespace Kestrel {
namespace {

// Against the text beside it.
constexpr double MinSize = 1.5;

// Spares the search through all later lines. It loses no initial, which has to exceed 1.5 times
// the size of its own line, and no line is smaller than the smallest print.
bool MayBeInitial(const CLayerLine& line, double smallestPrint)
{
    constexpr size_t MaxSigns = 2;
    return line.fontSize > MinSize * smallestPrint && line.glyphs.size() <= MaxSigns
           && u_isupper(line.glyphs.back().character->code);
}

bool IsInitialOf(const CLayerLine& initial, const CLayerLine& line)
{
    constexpr double MaxGap = 0.7;
    const bool isBeside = line.box.left > (initial.box.left + initial.box.right) / 2
                          && GapBetweenLines(initial, line) < MaxGap * line.fontSize;
    const bool isAtTop = line.baseLine < initial.baseLine && line.baseLine > initial.baseLine - initial.fontSize;
    return initial.fontSize > MinSize * line.fontSize && isBeside && isAtTop;
}

} // namespace

void PlaceInitials(std::vector<CLayerLine>& lines)
{
    // A map may have tens of thousands of lone capitals, all of one size.
    double smallestPrint = std::numeric_limits<double>::infinity();
    for (const CLayerLine& line : lines)
        smallestPrint = std::min(smallestPrint, line.fontSize);
    // From the back, since the rotation brings the next line to this index, where a forward loop
    // would skip it. If D belongs to c, the order D, a, b, c becomes a, b, D, c.
    for (size_t index = lines.size(); index-- > 0;) {
        const auto initial = lines.begin() + index;
        if (!MayBeInitial(*initial, smallestPrint))
            continue;
        const auto first =
            std::find_if(initial + 1, lines.end(), [&](const CLayerLine& line) { return IsInitialOf(*initial, line); });
        initial->isInitial = first != lines.end();
        if (initial->isInitial)
            std::rotate(initial, initial + 1, first);
    }
}

} // namespace Kestrel
