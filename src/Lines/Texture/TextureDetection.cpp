/*
 * Finds textured regions of a line image and names their kind. A grid of cells gives a cheap first
 * answer, and only if some cell is ample texture is the image dilated and the growth measured. The
 * cells that remain are grouped, and each group is described by its kind and grain size or
 * dropped. Nested regions are then pruned before the rectangles are fitted to the texture.
 */
#include "Images/Rle/RLEMorphology.h"
#include "Lines/Texture/Grains.h"
#include "Lines/Texture/TextureExtractor.h"
#include "Lines/Texture/TextureGroups.h"
#include "Lines/Texture/TextureRect.h"

#include <optional>

namespace Kestrel {

namespace {

// Tells the kind of a texture by how it grows when it is dilated.
class CTextureJudge {
public:
    // When the closing distance equals the far dilation, the closed image serves for both and one
    // dilation is saved.
    CTextureJudge(const CRLEImage& image, const CRLEImage& closedImage, const CTextureScale& scale)
        : scale_(scale),
          image_(image),
          closed_(closedImage),
          nearDilated_(DilateSquare(image, CTextureCell::NearDilation)),
          farDilated_(scale.closingDistance == CTextureCell::FarDilation
                          ? closedImage
                          : DilateSquare(image, CTextureCell::FarDilation))
    {
    }

    void MeasureGrowth(CTextureCell& cell) const
    {
        // Black that spreads in from outside the rectangle counts as growth too.
        const int black = image_.CountIn(cell.rect).pixels;
        cell.nearGrowth = nearDilated_.CountIn(cell.rect).pixels - black;
        cell.farGrowth = farDilated_.CountIn(cell.rect).pixels - black;
    }

    // Nothing when the grains are too large to be told from letters.
    std::optional<CLineObject> Describe(CTextureCell group) const
    {
        // Takes in half a cell on each side, where the texture may go on, and cuts at the image
        // because CountIn asserts it. The growth is then measured anew for the larger rectangle,
        // while the specks and runs remain the sums of the cells.
        group.rect = group.rect.Inflated(scale_.cellSize / 2, scale_.cellSize / 2) & image_.Rect();
        MeasureGrowth(group);
        const TextureKind kind = group.GrowsEarly(4, 5) ? KindOfScreen(group) : KindOfSpecks(group);
        // The kind must be known first, since it decides whether grains that touch at a corner are
        // one.
        const CGrainLimits grains =
            MeasureGrains(FindAreasInRect(image_, group.rect, ConnectivityOf(kind)), scale_.speck);
        // MeasureGrains looks up to four times the expected grain, so that a result beyond three
        // times can show.
        const CGrainLimits largest = scale_.speck.Times(3);
        if (grains.weight > largest.weight || grains.size > largest.size)
            return {};
        return CLineObject{ group.rect, kind, grains.weight, grains.size };
    }

private:
    // The dots of a dense screen run together, so it has few separate specks.
    TextureKind KindOfScreen(const CTextureCell& group) const
    {
        const std::int64_t cells = group.rect.Area() / (scale_.cellSize * scale_.cellSize);
        const bool closesAtOnce = 80 * group.closedShortRuns < group.shortRuns && group.GrowsEarly(7, 8);
        // In a rectangle of 6 cells, fewer than 60 specks make the screen dense, and up to 720 do
        // if it closes at once.
        const bool isDense = group.specks < 10 * cells || (group.specks <= 120 * cells && closesAtOnce);
        return isDense ? TextureKind::DenseScreen : TextureKind::Screen;
    }

    TextureKind KindOfSpecks(const CTextureCell& group) const
    {
        const std::vector<CConnectedArea> areas = FindAreasInRect(image_, group.rect, Connectivity::Eight);
        std::int64_t speckPixels = 0;
        for (const CConnectedArea& area : areas)
            speckPixels += scale_.speck.Admits(area) ? area.pixels : 0;
        const CRunCount before = image_.CountIn(group.rect);
        const CRunCount closed = closed_.CountIn(group.rect);
        // The closing must add less than nine times the black of the specks and leave more than 10
        // of 13 runs: of 1300, 1001 will do and 1000 will not.
        const bool staysApart = closed.pixels - before.pixels < 9 * speckPixels && 13 * closed.runs > 10 * before.runs;
        if (staysApart)
            return TextureKind::Specks;

        // Areas joined only by corners are one with eight neighbours but several with four: 89
        // against 100 count as touching, 90 do not.
        const bool touchAtCorners =
            10 * areas.size() < 9 * FindAreasInRect(image_, group.rect, Connectivity::Four).size();
        return touchAtCorners || group.GrowsEarly(2, 3) ? TextureKind::TouchingSpecks : TextureKind::Specks;
    }

    // Only a reference, so the scale must outlive the judge.
    const CTextureScale& scale_;
    CIndexedImage image_;
    CIndexedImage closed_;
    CIndexedImage nearDilated_;
    CIndexedImage farDilated_;
};

// A region inside another one stays only when it is of a heavier kind and not tiny beside it.
void PruneNestedRegions(std::vector<CLineObject>& regions)
{
    for (std::size_t i = 0; i < regions.size(); ++i) {
        const CLineObject outer = regions[i];
        const auto isRedundant = [&](const CLineObject& inner) {
            // Kinds are compared by their order in the enumeration. An area of 100 inside one of
            // 1700 goes even if heavier, as 1700 exceeds 1600.
            return outer.rect.Contains(inner.rect)
                   && (inner.kind <= outer.kind || outer.rect.Area() > 16 * inner.rect.Area());
        };
        regions.erase(std::remove_if(regions.begin() + i + 1, regions.end(), isRedundant), regions.end());
    }
}

} // namespace

std::vector<CLineObject> FindTextureRegions(const CRLEImage& image, int resolution)
{
    const CTextureScale scale(resolution);
    CTextureGrid grid(image, scale);
    // A group needs a cell that is texture by itself, and the measures to come cannot make a cell one.
    if (std::ranges::none_of(grid.CellsThatAreNotClean(), &CTextureCell::HasAmpleTexture))
        return {};

    const CRLEImage closed = DilateSquare(image, scale.closingDistance);
    grid.CountClosedShortRuns(closed);
    // Asked for again because the closed runs can make a cell clean: one with 200 short runs and 5
    // specks was doubtful, but with 7 closed runs it drops out, as 30 * 7 exceeds 200.
    std::vector<CTextureCell> cells = grid.CellsThatAreNotClean();
    const CTextureJudge judge(image, closed, scale);
    for (CTextureCell& cell : cells)
        judge.MeasureGrowth(cell);

    std::vector<CLineObject> regions;
    for (const CTextureCell& group : GroupTextureCells(cells))
        if (const std::optional<CLineObject> region = judge.Describe(group))
            regions.push_back(*region);
    // PruneNestedRegions compares a region with later ones only, so one that starts higher, or as
    // high and further left, has to come first.
    std::ranges::stable_sort(regions, {},
                             [](const CLineObject& region) { return std::pair(region.rect.top, region.rect.left); });
    PruneNestedRegions(regions);
    const CIndexedImage indexed(image);
    for (CLineObject& region : regions)
        region.rect = FitTextureRect(indexed, region, scale.cellSize);
    return regions;
}

} // namespace Kestrel
