/*
 * Cuts the lines into passages and puts the passages in order by their boxes. A line joins the
 * passage before it if the previous line is an initial or ContinuesPassage says so. Passages move
 * as wholes, so the lines inside each keep the order they came in.
 */
#include "Layout/PartOrder.h"
#include "Pdf/LayerSteps.h"

namespace Kestrel {

// Text may be set with much white, but then evenly.
bool ContinuesPassage(std::span<const CLayerLine> lines, size_t index)
{
    // In ems.
    constexpr double MaxEvenPitch = 2.5;
    constexpr double MaxUnevenness = 0.1; // browsers round the places of lines
    // The index must be at least 1, as the line before it is read.
    const double pitch = GetPitch(lines[index - 1], lines[index]);
    // Compares the pitch with that of the neighbouring pair before or after: 2.0 and 2.05 ems are
    // even, 2.0 and 2.2 are not.
    const auto isEven = [&](size_t next) {
        return next > 0 && next < lines.size()
               && std::abs(GetPitch(lines[next - 1], lines[next]) - pitch) < MaxUnevenness;
    };
    return pitch > 0
           && (StandsRightUnder(lines[index - 1], lines[index])
               || (pitch <= MaxEvenPitch && (isEven(index - 1) || isEven(index + 1))));
}

std::vector<CLayerLine> PutInReadingOrder(std::vector<CLayerLine> lines)
{
    std::vector<std::span<CLayerLine>> passages;
    std::vector<CRect> boxes;
    for (size_t index = 0; index < lines.size(); ++index) {
        const CLayerLine& line = lines[index];
        if (index == 0 || !(lines[index - 1].isInitial || ContinuesPassage(lines, index))) {
            // The span starts empty and grows by one line at a time. It points into `lines`, which
            // must therefore not be resized before the lines are moved out.
            passages.emplace_back(&lines[index], 0);
            boxes.emplace_back();
        }
        passages.back() = { passages.back().data(), passages.back().size() + 1 };
        // The descenders may reach into the next passage.
        boxes.back() |= CRect(line.box.left, line.box.top, line.box.right, std::max(line.baseLine, line.box.top + 1));
    }
    std::vector<CLayerLine> ordered;
    for (const size_t passage : FindReadingOrder(boxes))
        std::ranges::move(passages[passage], std::back_inserter(ordered));
    return ordered;
}

} // namespace Kestrel
