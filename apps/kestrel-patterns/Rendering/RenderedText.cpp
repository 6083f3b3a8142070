/*
 * Sets text as outlines, finds how much paper they need, draws them in ink and scans the result,
 * noting the box of each letter on the way. Glyphs are placed in x-heights, then scaled to pixels
 * with y pointing up from the start of the first base line. The paper's rectangle has y pointing
 * down, and its top left corner shifts drawing, boxes and base lines alike, so that they agree.
 */
#include "Rendering/RenderedText.h"

#include "Platform/Vsk/Strings.h"
#include "Rendering/DotMatrix.h"

#include <cmath>
#include <stdexcept>

namespace Kestrel {
namespace {

constexpr float PointsPerInch = 72;

// In pixels from the start of the first base line.
struct CPlacedGlyph {
    char32_t character = 0;
    size_t line = 0;
    COutline outline;
};

std::vector<CShapedGlyph> SetLetterByLetter(const CTypeface& typeface, std::u32string_view text,
                                            const CTypesetting& typesetting)
{
    std::vector<CShapedGlyph> glyphs;
    float x = 0;
    for (const char32_t character : text) {
        std::optional<COutline> outline = typeface.FindGlyph(character);
        if (!outline)
            throw std::runtime_error(Vsk::Format("the typeface has no U+%04X", static_cast<unsigned>(character)));
        if (typesetting.dotSize > 0)
            outline = ToDotMatrix(*outline, typesetting.dotSize);
        outline->Move(x, 0);
        x += outline->advance + typesetting.tracking;
        // Each character gives exactly one glyph here, so the count so far is also the character's
        // index in the line.
        glyphs.push_back({ std::move(*outline), glyphs.size() });
    }
    return glyphs;
}

// A line that runs from right to left ends at x = 0, where others start.
std::vector<CShapedGlyph> SetShaped(const CTypeface& typeface, std::u32string_view text)
{
    std::vector<CShapedGlyph> glyphs = typeface.Shape(text);
    // An empty result stands for a missing glyph, except for a blank line, which has nothing to
    // shape.
    if (glyphs.empty() && !text.empty())
        throw std::runtime_error("the typeface lacks a character of the text");
    // Clusters that fall from the left end to the right one mean that the line reads from right to
    // left.
    if (!glyphs.empty() && glyphs.front().cluster > glyphs.back().cluster) {
        float width = 0;
        for (const CShapedGlyph& glyph : glyphs)
            width += glyph.outline.advance;
        for (CShapedGlyph& glyph : glyphs)
            glyph.outline.Move(-width, 0);
    }
    return glyphs;
}

std::vector<CPlacedGlyph> PlaceGlyphs(const CTypeface& typeface, std::u32string_view text,
                                      const CTypesetting& typesetting, float xHeight)
{
    std::vector<CPlacedGlyph> glyphs;
    for (size_t line = 0; !text.empty(); ++line) {
        const std::u32string_view letters = text.substr(0, text.find(U'\n'));
        // The last line has no line break to remove, hence the minimum: "ab\ncd" loses three
        // characters, then two.
        text.remove_prefix(std::min(letters.size() + 1, text.size()));
        for (auto& [outline, cluster] : typeface.NeedsShaping() ? SetShaped(typeface, letters)
                                                                : SetLetterByLetter(typeface, letters, typesetting)) {
            // Spacing is rounded to whole pixels before it is multiplied, as RenderText does for
            // its base lines. At 3 x-heights of 20.3 pixels, 60.9 becomes 61, and the third line
            // stands 122 pixels down. The division is undone by the scaling that follows.
            outline.Move(0, -std::round(typesetting.lineSpacing * xHeight) * line / xHeight);
            outline.Scale(xHeight, xHeight);
            // Turning comes after placing, so the whole page turns about the start of the first
            // base line, not each glyph about its own origin.
            outline.Rotate(typesetting.skew);
            if (!outline.points.empty())
                glyphs.push_back({ letters[cluster], line, std::move(outline) });
        }
    }
    return glyphs;
}

CRect ToPixels(const COutlineBox& box)
{
    const auto round = [](float value) { return static_cast<int>(std::lround(value)); };
    return { round(box.left), round(-box.top), round(box.right), round(-box.bottom) };
}

} // namespace

CRenderedText RenderText(const CTypeface& typeface, std::u32string_view text, const CTypesetting& typesetting,
                         const CDegradation& degradation)
{
    // 12 points at 300 dpi make an em of 50 pixels; a face whose x-height is 0.45 em then gets
    // 22.5.
    const float xHeight = typesetting.pointSize * typesetting.resolution / PointsPerInch * typeface.GetXHeightPerEm();
    const std::vector<CPlacedGlyph> glyphs = PlaceGlyphs(typeface, text, typesetting, xHeight);
    // One pixel above the base line at the origin, so that a text without ink still gets paper.
    CRect paper(0, -1, 1, 0);
    for (const CPlacedGlyph& glyph : glyphs)
        paper |= ToPixels(glyph.outline.GetBox());
    paper = paper.Inflated(typesetting.margin, typesetting.margin);

    CRenderedText rendered;
    CInkImage ink(paper.Width(), paper.Height());
    const COutlinePoint origin{ static_cast<float>(-paper.left), static_cast<float>(-paper.top) };
    for (const CPlacedGlyph& glyph : glyphs) {
        ink.Draw(glyph.outline, origin, { typesetting.inkSpread, typesetting.inkSpread });
        // Glyphs come in the order of their lines, so this only grows the list. A blank line
        // between others gets an entry without letters; blank lines at the end get none.
        rendered.lines.resize(glyph.line + 1);
        CRenderedLine& line = rendered.lines.back();
        line.baseLine = static_cast<int>(glyph.line * std::lround(typesetting.lineSpacing * xHeight)) - paper.top;
        line.xHeight = static_cast<int>(std::lround(xHeight));
        line.letters.push_back({ glyph.character, ToPixels(glyph.outline.GetBox()).Shifted(-paper.left, -paper.top) });
        line.box |= line.letters.back().box;
    }
    rendered.image = ink.Scan(degradation);
    return rendered;
}

CMetricImage RenderCell(const CTypeface& typeface, std::u32string_view text, const CTypesetting& typesetting,
                        const CDegradation& degradation)
{
    const CRenderedText rendered = RenderText(typeface, text, typesetting, degradation);
    // Throws if the text has no glyph with an outline, since there is then no line.
    const CRenderedLine& line = rendered.lines.at(0);
    return { rendered.image, rendered.image.Rect(), line.baseLine, line.xHeight, { .cutDetachedParts = false } };
}

} // namespace Kestrel
