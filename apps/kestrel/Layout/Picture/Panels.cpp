#include "Layout/Picture/PictureSteps.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/Picture/Pictures.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace Kestrel {

namespace {

constexpr double LightestGround = 0.8; // of the paper's shade
constexpr int LetterStroke = 5;        // of body text
constexpr int MinPanelHeight = 4 * MinLetterHeight;
constexpr double MinPanelFill = 0.55;
// The blurred rim of a panel is neither ground nor paper.
constexpr int RimWidth = 3;

bool IsPlain(const CPix& gray)
{
    l_int32 darkest = 0, lightest = 0;
    pixGetExtremeValue(gray.get(), 1, L_SELECT_MIN, nullptr, nullptr, nullptr, &darkest);
    pixGetExtremeValue(gray.get(), 1, L_SELECT_MAX, nullptr, nullptr, nullptr, &lightest);
    return darkest == lightest;
}

// The shade of the paper in each part of the page, where it is no lighter than usual. With the light of a lamp or a
// window, the paper on the far side is as dark as a panel on the near one.
CPix MeasurePaper(const CPix& coarse, int usual)
{
    constexpr int Columns = 6;
    constexpr int Rows = 8;
    constexpr double PaperRank = 0.95; // so that white print counts on a part that is all panel
    const CRect part(0, 0, WidthOf(coarse) / Columns + 1, HeightOf(coarse) / Rows + 1);
    const CPix parts = Own(pixCreate(Columns, Rows, 8));
    for (int row = 0; row < Rows; ++row) {
        for (int column = 0; column < Columns; ++column) {
            const CRect place = part.Shifted(column * WidthOf(coarse) / Columns, row * HeightOf(coarse) / Rows);
            const int paper = FindShade(Clip(coarse, place), nullptr, PaperRank);
            pixSetPixel(parts.get(), column, row, std::min(paper, usual));
        }
    }
    // Light falls off little by little. A part that is far darker than its neighbour is all panel, on the same paper.
    for (int step = 1; step < Columns + Rows; ++step) {
        for (const CPix& lightest : { Own(pixDilateGray(parts.get(), 3, 1)), Own(pixDilateGray(parts.get(), 1, 3)) }) {
            const CPix ground = Own(pixCopy(nullptr, lightest.get()));
            pixMultConstantGray(ground.get(), LightestGround);
            const CPix dark = Own(pixVarThresholdToBinary(parts.get(), ground.get()));
            pixCombineMasked(parts.get(), lightest.get(), dark.get());
        }
    }
    return parts;
}

// The shade at which a panel begins, at each place of the page.
CPix MapLightestGround(const CPix& coarse, int paper)
{
    const CPix parts = MeasurePaper(coarse, paper);
    pixMultConstantGray(parts.get(), LightestGround);
    const CPix map = Own(pixScaleBySamplingToSize(parts.get(), WidthOf(coarse), HeightOf(coarse)));
    const int reachX = WidthOf(map) / WidthOf(parts) / 2, reachY = HeightOf(map) / HeightOf(parts) / 2;
    return IsPlain(map) ? map : Own(pixBlockconvGray(map.get(), nullptr, reachX, reachY));
}

// Most pages are lit evenly, and have one such shade.
CPix FindDarkAreas(const CPix& gray, const CPix& lightestGround)
{
    if (IsPlain(lightestGround))
        return Binarize(gray, ShadeAt(lightestGround, 0, 0));
    const CPix fine = Own(pixScaleBySamplingToSize(lightestGround.get(), WidthOf(gray), HeightOf(gray)));
    return Own(pixVarThresholdToBinary(gray.get(), fine.get()));
}

// That of the panel itself: on a page that lies at an angle its box is higher.
int MeasureLevelHeight(const CBlob& panel)
{
    const int margin = panel.Width() / 8;
    const auto [leftTop, leftBottom] = FindEdges(panel.pixels, margin);
    const auto [rightTop, rightBottom] = FindEdges(panel.pixels, panel.Width() - 1 - margin);
    const int upper = rightTop - leftTop, lower = rightBottom - leftBottom;
    const int fall = upper > 0 ? std::min(upper, lower) : std::min(-upper, -lower);
    return panel.Height() - std::max(fall, 0) * panel.Width() / std::max(panel.Width() - 2 * margin, 1);
}

// The panel with its print. There is none if the piece is a letter or a frame.
CPix FindPanelArea(const CBlob& piece, const CPix& dark)
{
    // The ground may be narrow above and below a word.
    const CPix ground = Own(pixSeedfillBinary(nullptr, piece.pixels.get(), Clip(dark, piece.box).get(), 8));
    const CPix panel = Own(pixHolesByFilling(ground.get(), 4));
    Paint(panel, ground, 0, 0);
    return CountInk(panel) > MinPanelFill * piece.Width() * MeasureLevelHeight(piece) ? panel : nullptr;
}

// The height that hardly a letter exceeds. Most ideographs fall apart into lower pieces, but some enclose white as a
// badge does.
int MeasureHighLetters(std::span<const CBlob> pieces)
{
    std::vector<int> heights;
    for (const CBlob& piece : pieces)
        if (piece.Height() >= MinLetterHeight)
            heights.push_back(piece.Height());
    return heights.empty() ? 0 : NthSmallest(heights, std::ssize(heights) * 9 / 10) * 11 / 10;
}

// The pieces of ink that are solid but for their print, and the panels that the rules of a table join to larger ones.
std::vector<CBlob> FindPanels(std::span<const CBlob> pieces, const CPix& bilevel)
{
    // Thicker than a rule and than the strokes of white print.
    constexpr int Thickness = MinPanelHeight / 2;
    // In heights of the small letters, of which capitals have one and a half.
    constexpr double MinBadgeHeight = 1.65;
    constexpr double MinBadgeWidth = 0.8; // in heights of the badge
    std::optional<int> letterSize;
    int highLetter = 0;
    const auto isHigherThanLetters = [&](int height) {
        if (!letterSize) {
            const std::vector<CBlob> letters = FindBlobs(bilevel);
            letterSize = MeasureLetterSize(letters).value_or(0);
            highLetter = MeasureHighLetters(letters);
        }
        return height > MinBadgeHeight * *letterSize && height > highLetter;
    };
    const auto isPanel = [&](const CBlob& area) {
        const int height = area.Width() >= 2 * MinLetterHeight ? MeasureLevelHeight(area) : 0;
        return height >= 2 * MinLetterHeight && area.ink > MinPanelFill * area.Width() * height
               && ((height >= MinPanelHeight && area.Width() >= 3 * MinPanelHeight)
                   || (area.Width() > MinBadgeWidth * height && isHigherThanLetters(height)));
    };
    std::vector<CBlob> panels;
    for (const CBlob& piece : pieces) {
        if (isPanel(piece)) {
            panels.push_back(piece);
        } else if (piece.Height() >= MinPanelHeight && piece.Width() >= 3 * MinPanelHeight) {
            const CPix closed = Own(pixCloseSafeBrick(nullptr, piece.pixels.get(), Thickness, Thickness));
            for (const CBlob& solid : FindBlobs(Open(closed, Thickness, Thickness))) {
                const CPix ground = Own(pixAnd(nullptr, solid.pixels.get(), Clip(piece.pixels, solid.box).get()));
                const CRect place = solid.box.Shifted(piece.scanBox.left, piece.scanBox.top);
                const CBlob area = MakeBlob(ground, place.TopLeft());
                if (area.pixels && isPanel(area))
                    panels.push_back(area);
            }
        }
    }
    return panels;
}

// Whether a panel, given with its print, has straight or round sides. Words that run together with their underline
// enclose white too, but their ascenders stick out.
bool HasEvenRim(const CBlob& area)
{
    const int height = MeasureLevelHeight(area);
    const int width = std::min(2 * height, area.Width() / 3);
    return CountInk(Open(area.pixels, std::max(width, 1), std::max(height / 3, 1))) > 0.87 * area.ink;
}

// Whether a panel, given with its print, holds a word or a number that is too short to tell by how it lines up. The
// hole of a letter is not in its middle, or solid.
bool IsBadge(std::span<const CBlob> print, const CBlob& panel)
{
    // In heights of the panel.
    constexpr double MinLetter = 0.3;
    constexpr double MaxShift = 0.2;
    constexpr int MarginsInHeight = 8;
    constexpr double MaxInk = 0.4;
    CRect row;
    CBlobList letters;
    int64_t ink = 0;
    for (const CBlob& piece : print) {
        row |= piece.box;
        ink += piece.ink;
        if (piece.Height() > MinLetter * panel.Height())
            letters.push_back(&piece);
    }
    const int margin = panel.Height() / MarginsInHeight;
    return panel.box.Inflated(-margin, -margin).Contains(row)
           && std::abs(row.top - panel.box.top + row.bottom - panel.box.bottom) < MaxShift * panel.Height()
           && double(ink) < MaxInk * panel.ink && HasEvenRim(panel)
           && !std::ranges::all_of(letters, [](const CBlob* letter) { return HasEvenRim(*letter); });
}

void FlattenPieces(const CPix& gray, const CPix& lightestGround);

// One of those between the cells of a shaded row.
bool IsRuleOfPanel(const CBlob& piece, const CPix& panel)
{
    const int height = HeightOf(panel);
    return piece.Height() >= std::min(6 * height / 7, height - 2 * RimWidth) && 8 * piece.Width() < piece.Height();
}

// The print of a panel in black on the page's paper, or nothing if it has no text.
CPix ExtractPrint(const CPix& panel, const CPix& area, int ground, int ink, int paper)
{
    const CPix print = Own(pixGammaTRC(nullptr, panel.get(), 1, std::min(ground, ink), std::max(ground, ink)));
    if (ink > ground)
        pixInvert(print.get(), print.get());
    pixMultConstantGray(print.get(), float(paper) / White);
    const CPix outside = Own(pixInvert(nullptr, area.get()));
    pixSetMasked(print.get(), outside.get(), paper);
    // Buttons and the like are panels on a panel.
    const CPix lightestGround = Own(pixCreate(1, 1, 8));
    pixSetAllArbitrary(lightestGround.get(), l_uint32(LightestGround * paper));
    FlattenPieces(print, lightestGround);
    // The black rules of a shaded row are part of the grid around it, which has to stay whole.
    const auto isRule = [&](const CBlob& piece) { return IsRuleOfPanel(piece, panel); };
    if (ink < ground && std::ranges::any_of(FindBlobs(Binarize(print, int(LightestGround * paper))), isRule))
        return nullptr;

    const CPix bilevel = Binarize(print, paper / 2);
    const std::vector<CBlob> letters = FindBlobs(bilevel);
    return 2 * CountTextInk(letters) > CountInk(bilevel) || IsBadge(letters, MakeBlob(area, {})) ? print : nullptr;
}

void Flatten(const CPix& gray, const CPix& dark, const CBlob& piece, int paper)
{
    // Bold words that run together look solid too, but their shades are far apart.
    constexpr int MaxSpread = 24;
    constexpr int MinContrast = 40;
    // Dark or light print, with its blur, may take up the rest.
    constexpr double LeastGround = 0.65;
    const CPix area = FindPanelArea(piece, dark);
    if (!area)
        return;
    const CPix panel = Clip(gray, piece.box);
    const int darkGround = FindShade(panel, piece.pixels, 1 - LeastGround);
    const int lightGround = FindShade(panel, piece.pixels, 0.9);
    if (FindShade(panel, piece.pixels, LeastGround) - darkGround > MaxSpread)
        return;
    const CPix framed = Own(pixAddBorder(area.get(), RimWidth, 0));
    const CPix inside = Own(pixErodeBrick(nullptr, framed.get(), 2 * RimWidth + 1, 2 * RimWidth + 1));
    const CPix core = Own(pixRemoveBorder(inside.get(), RimWidth));
    // Thin strokes do not reach the shade of the paper.
    const CPix light = Own(pixSubtract(nullptr, core.get(), Binarize(panel, lightGround + MinContrast).get()));
    const int lightInk = CountInk(light) > 0 ? FindShade(panel, light, 0.75) : lightGround;
    for (const auto& [ground, ink] : { std::pair(lightGround, lightInk), std::pair(darkGround, 0) }) {
        const CPix print =
            std::abs(ink - ground) >= MinContrast ? ExtractPrint(panel, core, ground, ink, paper) : nullptr;
        if (print) {
            const CPix whole = Own(pixDilateBrick(nullptr, framed.get(), 2 * RimWidth + 1, 2 * RimWidth + 1));
            pixSetMaskedGeneral(gray.get(), whole.get(), paper, piece.box.left - RimWidth, piece.box.top - RimWidth);
            pixCombineMaskedGeneral(gray.get(), print.get(), core.get(), piece.box.left, piece.box.top);
            return;
        }
    }
}

void FlattenPieces(const CPix& gray, const CPix& lightestGround)
{
    const CPix dark = FindDarkAreas(gray, lightestGround);
    for (const CBlob& panel : FindPanels(FindBlobs(Open(dark, LetterStroke, LetterStroke)), dark)) {
        const int x = (panel.box.left + panel.box.right) / 2 * WidthOf(lightestGround) / WidthOf(gray);
        const int y = (panel.box.top + panel.box.bottom) / 2 * HeightOf(lightestGround) / HeightOf(gray);
        Flatten(gray, dark, panel, int(ShadeAt(lightestGround, x, y) / LightestGround));
    }
}

// Whether the white of a panel is print. The light parts of a photo on it do not count, nor what lies among them.
bool IsPrint(std::vector<CBlob> white)
{
    const int letterSize = MeasureLetterSize(white).value_or(MinLetterHeight);
    std::vector<CRect> pictures;
    for (const CBlob& piece : white)
        if (IsPictureSized(piece, letterSize))
            pictures.push_back(piece.box);
    std::erase_if(white, [&](const CBlob& piece) {
        return std::ranges::any_of(pictures, [&](const CRect& picture) { return picture.Contains(piece.box); });
    });
    int64_t ink = 0;
    for (const CBlob& piece : white)
        ink += piece.ink;
    return 2 * CountTextInk(white) > ink;
}

} // namespace

CPix FindInvertedPanels(const CPix& bilevel, std::span<const CBlob> blobs)
{
    CPix panels;
    for (const CBlob& area : FindPanels(blobs, bilevel)) {
        const CPix holes = Own(pixHolesByFilling(area.pixels.get(), 4));
        const CPix black = Clip(bilevel, area.scanBox);
        const std::vector<CBlob> letters = FindBlobs(Own(pixSubtract(nullptr, holes.get(), black.get())));
        const CBlob whole = MakeBlob(Own(pixOr(nullptr, area.pixels.get(), holes.get())), {});
        if (IsPrint(letters) ? HasEvenRim(whole) : IsBadge(letters, whole)) {
            panels = panels ? panels : Own(pixCreateTemplate(bilevel.get()));
            Paint(panels, whole.pixels, area.scanBox.left, area.scanBox.top);
        }
    }
    return panels;
}

CPix FlattenPanels(const CPix& gray)
{
    constexpr double PaperRank = 0.9;
    constexpr float Reduction = 0.125;
    const CPix coarse = Own(pixScaleBySampling(gray.get(), Reduction, Reduction));
    const CPix lightestGround = MapLightestGround(coarse, FindShade(coarse, nullptr, PaperRank));
    if (CountInk(Open(FindDarkAreas(coarse, lightestGround), 3, 3)) == 0)
        return gray;
    const CPix flat = Own(pixCopy(nullptr, gray.get()));
    FlattenPieces(flat, lightestGround);
    return flat;
}

} // namespace Kestrel
