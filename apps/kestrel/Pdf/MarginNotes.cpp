#include "Pdf/MarginNotes.h"

#include <algorithm>

namespace Kestrel {
namespace {

constexpr std::ptrdiff_t MostLinesOfNote = 6;

bool Continues(const CLayerLine& above, const CLayerLine& line)
{
    constexpr double MaxPitch = 1.45;
    const int pitch = line.baseLine - above.baseLine;
    return GapBetween(above, line) < 0 && pitch > 0 && pitch <= MaxPitch * std::min(above.fontSize, line.fontSize);
}

} // namespace

bool EndsAtMargin(std::span<const CLayerLine> lines, const CLayerLine& text)
{
    constexpr int MinNeighbours = 2;
    constexpr double MaxIndent = 3;
    constexpr double MaxOverhang = 0.05;
    constexpr double MaxShiftOfCell = 0.2;
    if (!text.IsRunningText())
        return false;
    int flush = 0;
    int longer = 0;
    for (const CLayerLine& other : lines) {
        // A row of a table goes on beside its first cell.
        const CLayerLine& next = &other < &lines.back() ? *(&other + 1) : other;
        const bool isRow =
            other.box.right < next.box.left && ShiftBetween(other, next) < MaxShiftOfCell * other.fontSize;
        if (isRow || !other.IsRunningText() || std::abs(other.box.left - text.box.left) > MaxIndent * text.fontSize)
            continue;
        const double overhang = (other.box.right - text.box.right) / text.fontSize;
        flush += std::abs(overhang) <= MaxOverhang;
        longer += overhang > MaxOverhang;
    }
    return flush >= MinNeighbours && flush > longer;
}

bool ResumesBesideNote(std::span<const CLayerLine> lines, const CLayerLine& next)
{
    constexpr double MaxIndent = 0.1;
    if (lines.size() < 3)
        return false;
    const std::span<const CLayerLine> last = lines.last(3);
    return last[0].IsRunningText() && Continues(last[0], next) && Continues(last[1], last[2])
           && last[1].box.right < last[0].box.left
           && std::abs(last[0].box.left - next.box.left) <= MaxIndent * next.fontSize;
}

void PlaceMarginNotes(std::span<CLayerLine> lines)
{
    for (size_t first = 1; first < lines.size(); ++first) {
        const CLayerLine& text = lines[first - 1];
        const auto isBeside = [&](const CLayerLine& line) { return GapBetween(text, line) >= 0; };
        if (!isBeside(lines[first]) || !EndsAtMargin(lines, text))
            continue;
        const auto note = lines.begin() + std::ptrdiff_t(first);
        const auto resumed = std::find_if_not(note, note + std::min(MostLinesOfNote, lines.end() - note), isBeside);
        // What stands under the note follows it.
        auto end = resumed;
        for (const CLayerLine* last = &text;
             end != lines.end() && Continues(*last, *end) && GapBetween(*note, *end) >= 0; ++end)
            last = &*end;
        std::rotate(note, resumed, end);
    }
}

} // namespace Kestrel
