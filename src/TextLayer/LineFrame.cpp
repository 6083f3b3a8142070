#include "TextLayer/LineFrame.h"

namespace Kestrel {

namespace {

struct CLayerStatistics {
    // The greatest of the mean offsets of the fonts.
    std::optional<int> fontOffset;
    bool hasItalicGlyphs = false;
    // At the scale of the line.
    std::optional<int> xHeight;
};

std::optional<double> GetCommonHeight(std::span<const CXGlyph> glyphs)
{
    constexpr double MaxSpread = 2;
    const auto heightOf = [](const CXGlyph& glyph) { return glyph.run->glyphHeight; };
    double mean = 0;
    for (const CXGlyph& glyph : glyphs)
        mean += heightOf(glyph) / static_cast<double>(glyphs.size());
    const auto isCommon = [&](double height) { return height > 0 && std::abs(height - mean) <= MaxSpread; };
    return !glyphs.empty() && std::ranges::all_of(glyphs, isCommon, heightOf) ? std::optional(mean) : std::nullopt;
}

CLayerStatistics ComputeLayerStatistics(const CLine& line, std::span<const CXGlyph> glyphs)
{
    const CLineParams& params = line.Params();
    const auto leftOf = [&](const CXGlyph& glyph) { return ScaleByShift(glyph.box.left, params.scaleShift); };
    const auto first = std::ranges::lower_bound(glyphs, params.left - 2, {}, leftOf);
    const auto end = std::ranges::upper_bound(first, glyphs.end(), params.left + line.Image().Width(), {}, leftOf);

    CLayerStatistics statistics;
    for (const CXGlyph& glyph : std::span(first, end)) {
        statistics.fontOffset = std::max(statistics.fontOffset, glyph.Font().MeanOffset());
        statistics.hasItalicGlyphs |= glyph.Has(GlyphStyle::Italic);
    }
    if (const std::optional<double> height = GetCommonHeight({ first, end }))
        statistics.xHeight = RoundLength(std::ldexp(*height, params.scaleShift));
    return statistics;
}

// The further right the ink of a font lies in its boxes, the nearer to the base line it was slanted about. Ideographs
// are always slanted about the base line.
int GetPivotRow(const CLine& line, const CLayerStatistics& statistics)
{
    const int height = statistics.xHeight.value_or(line.XHeight());
    const std::optional<int> offset = statistics.fontOffset;
    if (line.IsCjkLine() || (offset ? *offset > 10 : !statistics.hasItalicGlyphs))
        return line.Params().baseLine;
    return line.Params().baseLine - (offset >= 7 ? height / 3 : 2 * height / 3);
}

} // namespace

CPoint FindLineOrigin(const CLine& line, std::span<const CXGlyph> glyphs)
{
    CPoint origin{ line.Params().left, line.Params().top };
    if (line.GetSlant() != 0)
        origin.x += (-line.GetSlant() * GetPivotRow(line, ComputeLayerStatistics(line, glyphs))).Round();
    return origin;
}

} // namespace Kestrel
