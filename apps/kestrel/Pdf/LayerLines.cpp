/*
 * Builds the lines of a page from the strings of its text layer. Strings are first joined by where
 * they stand; the resulting lines are then measured, and the search for initials builds on those
 * measures. The glyphs point into the runs of the layer, which must not change while the lines are
 * in use.
 */
#include "Layout/Median.h"
#include "Pdf/LayerSteps.h"

namespace Kestrel {
namespace {

// In the order of painting, without the spaces.
std::vector<CLayerLine> ListStrings(const CTextLayer& layer)
{
    std::vector<CLayerLine> strings;
    const CLayerCharacter* space = nullptr;
    for (const CLayerRun& run : layer.runs) {
        CLayerLine string{ .fontSize = run.fontSize };
        for (const CLayerCharacter& character : run.characters) {
            if (character.code == u' ') {
                space = &character;
                continue;
            }
            // The space may come from an earlier run. It counts only if it begins left of the
            // glyph.
            string.glyphs.push_back({ &run, &character, space && space->box.left < character.box.left });
            string.box |= character.box;
            string.baseLine = character.origin.y;
            space = nullptr;
        }
        if (!string.glyphs.empty())
            strings.push_back(std::move(string));
    }
    return strings;
}

void Measure(CLayerLine& line)
{
    std::vector<CLayerLine::CInkGlyph> glyphs = line.glyphs;
    std::erase_if(
        glyphs, [](const CLayerLine::CInkGlyph& glyph) { return glyph.isRaised; });
    line.fontSize = Median(
        glyphs, [](const auto& glyph) { return glyph.run->fontSize; });
    line.xHeight = Median(
        glyphs, [](const auto& glyph) { return glyph.run->glyphHeight; });
    line.baseLine = Median(
        glyphs, [](const auto& glyph) { return glyph.character->origin.y; });
    std::ranges::stable_sort(line.glyphs, {}, [](const auto& glyph) { return glyph.character->box.left; });
}

} // namespace

std::vector<CLayerLine> FindLayerLines(const CTextLayer& layer, std::span<const CRect> rulings)
{
    const std::vector<CRect> bars = FindBars(rulings, layer.paths);
    std::vector<CLayerLine> lines = ListStrings(layer);
    JoinTouching(lines);
    JoinFractions(lines, bars);
    PartWovenColumns(lines);
    GatherTableRows(lines, rulings, layer.paths);
    // Notes are out of the list while rows are joined, so none can become part of a row.
    std::vector<CLayerLine> notes = TakeMarginNotes(lines);
    JoinRows(lines);
    JoinStrayParts(lines);
    PlaceMarginNotes(lines, std::move(notes));
    for (CLayerLine& line : lines) {
        // OrderFractions needs the base line and the order from left to right that this gives.
        Measure(line);
        OrderFractions(line, bars);
    }
    PlaceInitials(lines);
    MeasureLetterSpacing(lines);
    return lines;
}

} // namespace Kestrel
