#include "Pdf/LayerSteps.h"

#include <cmath>
#include <map>
#include <span>

namespace Kestrel {
namespace {

// The least difference in gray between ink and paper.
constexpr int MinContrast = 24;

class CInkProbe {
public:
    CInkProbe(const CPdfPage& page, const CLayerRun& run) : page_(page), color_(run.fillColor) {}

    // The first row of the rectangle that has ink; nothing unless the rectangle has paper too.
    std::optional<int> FindTop(CRect rect) const
    {
        rect &= CRect(0, 0, page_.size.x, page_.size.y);
        std::optional<int> top;
        int darkest = White;
        int lightest = 0;
        for (int y = rect.top; y < rect.bottom; ++y) {
            for (const int gray : std::span(page_.gray).subspan(size_t(y) * page_.size.x + rect.left, rect.Width())) {
                darkest = std::min(darkest, gray);
                lightest = std::max(lightest, gray);
                if (!top && (color_ ? IsTextColor(gray) : lightest - darkest >= MinContrast))
                    top = y;
            }
            if (top && lightest - darkest >= MinContrast)
                return top;
        }
        return std::nullopt;
    }

    // Whether one stroke lies on both sides of it, as the swash of a letter that reaches into the space beside it.
    bool IsCrossed(int column, int top, int bottom) const
    {
        const auto isInk = [&](int x, int y) {
            return color_ && IsTextColor(page_.gray[size_t(y) * page_.size.x + x]);
        };
        for (int y = std::max(top, 0); y < std::min(bottom, page_.size.y) && column > 0 && column < page_.size.x; ++y)
            if (isInk(column - 1, y) && isInk(column, y))
                return true;
        return false;
    }

private:
    // The page is gray, so each part of the color has its shade.
    bool IsTextColor(int gray) const { return 2 * std::abs(gray - static_cast<uint8_t>(*color_)) < MinContrast; }

    const CPdfPage& page_;
    std::optional<uint32_t> color_;
};

constexpr double WidthOfSpace = 0.3;

// Where the neighbours do not reach. A space may be underlined.
CRect GetCore(const CLayerCharacter& character, const CLayerRun& run)
{
    CRect box = character.box;
    const double spacing = run.characterSpacing * run.horizontalScaling / 100;
    box.right = std::max(box.right - int(spacing), box.left + 1);
    // Chinese and Japanese stops and brackets lie at one side of a whole square.
    if (character.code != u' ' && box.Width() > 0.95 * run.fontSize)
        return box.Inflated(-box.Width() / 12, -box.Height() / 20);
    if (character.code == u' ') {
        // The space of a justified line may reach over the next word.
        box.right = std::min(box.right, box.left + static_cast<int>(WidthOfSpace * run.fontSize));
        box.bottom = character.origin.y - box.Height() / 20;
    }
    return { box.left + 35 * box.Width() / 100, box.top + box.Height() / 10, box.right - box.Width() / 5, box.bottom };
}

// From the heights of a font's glyphs; all in ems.
double EstimateXHeight(std::vector<double> heights)
{
    constexpr double UsualXHeight = 0.47;
    constexpr double LowestLetter = 0.3;
    constexpr double LowestCapital = 0.6;
    constexpr double UsualShareOfCapital = 0.68;
    std::erase_if(heights, [](double height) { return height < LowestLetter; });
    if (heights.empty())
        return UsualXHeight;

    std::ranges::sort(heights);
    const double tall = heights[heights.size() * 9 / 10];
    const auto first = std::ranges::lower_bound(heights, 0.55 * tall);
    const auto count = std::ranges::upper_bound(heights, 0.82 * tall) - first;
    if (6 * count > std::ssize(heights))
        return first[count / 3];
    return tall < LowestCapital ? tall : UsualShareOfCapital * tall;
}

// The roots of TeX hang from their origin.
void LowerHangingRoot(const CPdfPage& page, const CLayerRun& run, CLayerCharacter& character)
{
    constexpr double Drop = 0.8;
    if (character.code != u'√' || CInkProbe(page, run).FindTop(GetCore(character, run)))
        return;
    CLayerCharacter lowered = character;
    const int drop = static_cast<int>(Drop * run.fontSize);
    lowered.origin.y += drop;
    lowered.box = character.box.Shifted(0, drop);
    if (CInkProbe(page, run).FindTop(GetCore(lowered, run)))
        character = lowered;
}

bool HasInk(const CPdfPage& page, const CLayerRun& run, const CLayerCharacter& character)
{
    const CInkProbe probe(page, run);
    const CRect core = GetCore(character, run);
    const auto isCrossed = [&](int side) { return probe.IsCrossed(side, core.top, core.bottom); };
    const bool mayBeOfNeighbor =
        character.code == u' ' && (isCrossed(character.box.left) || isCrossed(character.box.right));
    return probe.FindTop(core) && !mayBeOfNeighbor;
}

// A space may have the ink of a neighbour in it, so a glyph that mostly has none never has any.
void BlankInklessCharacters(CPdfPage& page)
{
    constexpr double SmallestFont = 4;
    std::map<std::pair<int, uint32_t>, int> inkBalance;
    bool followsInk = false;
    for (CLayerRun& run : page.layer.runs) {
        const bool hasUsableSize = run.fontSize >= SmallestFont && run.fontSize <= page.size.y;
        for (CLayerCharacter& character : run.characters) {
            if (hasUsableSize)
                LowerHangingRoot(page, run, character);
            const bool hasInk = hasUsableSize && HasInk(page, run, character);
            // A stretch of hidden text says nothing about its glyphs.
            inkBalance[{ run.font, character.glyph }] += hasInk ? 1 : followsInk ? -1 : 0;
            followsInk = hasInk;
            if (!hasInk) {
                character.code = u' ';
            } else if (character.code == u' ') {
                character.code = MakeUpCode(character.glyph);
                character.isUnmapped = true;
            }
        }
    }
    for (CLayerRun& run : page.layer.runs)
        for (CLayerCharacter& character : run.characters)
            if (inkBalance[{ run.font, character.glyph }] < 0)
                character.code = u' ';
}

void MeasureLetterHeights(CPdfPage& page)
{
    std::vector<std::vector<double>> heights(page.layer.fonts.size());
    for (const CLayerRun& run : page.layer.runs)
        for (const CLayerCharacter& character : run.characters)
            if (const auto top = character.code != u' ' ? CInkProbe(page, run).FindTop(character.box) : std::nullopt)
                heights[run.font].push_back((character.origin.y - *top) / run.fontSize);

    std::vector<double> xHeights;
    for (std::vector<double>& ofFont : heights)
        xHeights.push_back(EstimateXHeight(std::move(ofFont)));
    for (CLayerRun& run : page.layer.runs)
        run.glyphHeight = xHeights[run.font] * run.fontSize;
}

} // namespace

void KeepVisibleText(CPdfPage& page)
{
    BlankInklessCharacters(page);
    MeasureLetterHeights(page);
}

} // namespace Kestrel
