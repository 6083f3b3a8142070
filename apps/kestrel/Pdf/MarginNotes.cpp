#include "Pdf/LayerSteps.h"

#include <algorithm>

namespace Kestrel {
namespace {

// Whether the text reaches to the edge of its paragraph.
bool EndsAtMargin(const CLayerLine& text, std::span<const CLayerLine> strings)
{
    constexpr double MaxIndent = 3;
    constexpr double MaxOverhang = 0.05;
    constexpr size_t FewestDots = 3;
    const auto isDot = [](const CLayerLine::CInkGlyph& glyph) { return glyph.character->code == u'.'; };
    // The dots of a leader go on to a page number.
    if (!text.IsRunningText() || std::ranges::all_of(std::span(text.glyphs).last(FewestDots), isDot))
        return false;
    int flush = 0;
    int longer = 0;
    for (const CLayerLine& other : strings) {
        // A row of a table goes on beside its first cell.
        const bool isRow = &other < &strings.back() && AreInOneRow(other, *(&other + 1));
        if (isRow || std::abs(other.box.left - text.box.left) > MaxIndent * text.fontSize)
            continue;
        const double overhang = (other.box.right - text.box.right) / text.fontSize;
        flush += std::abs(overhang) <= MaxOverhang;
        longer += overhang > MaxOverhang;
    }
    return flush > longer;
}

} // namespace

bool IsMarginNote(const CLayerLine& string, const CLayerLine& before, std::span<const CLayerLine> strings)
{
    if (before.isNote)
        return StandsRightUnder(before, string);
    return GapBetween(before, string) >= 0 && 2 * ShiftBetween(before, string) < before.fontSize
           && EndsAtMargin(before, strings);
}

void PlaceMarginNotes(std::span<CLayerLine> lines)
{
    for (size_t index = lines.size(); index-- > 1;) {
        if (!lines[index].isNote || lines[index - 1].isNote)
            continue;
        const auto note = lines.begin() + std::ptrdiff_t(index);
        const auto resumed = std::ranges::find(note, lines.end(), false, &CLayerLine::isNote);
        // What stands under the note follows it.
        auto end = resumed;
        for (const CLayerLine* last = &lines[index - 1]; end != lines.end() && StandsRightUnder(*last, *end); ++end)
            last = &*end;
        std::rotate(note, resumed, end);
    }
}

} // namespace Kestrel
