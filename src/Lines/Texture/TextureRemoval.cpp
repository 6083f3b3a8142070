/*
 * Splits a bilevel image into text and texture, one kind of region after another. Each kind starts
 * from the text that the kinds before it left, so their order matters. A split is computed for the
 * regions of a kind together, but its pixels are taken over only through a mask of regions, and at
 * first only where the text came out sound. The damaged regions are then split again, more gently,
 * from the text they still hold. RestoreSparseTexture works on a finished separation and gives
 * grains back to the text where they are few.
 */
#include "Images/Rle/RLEMorphology.h"
#include "Lines/Texture/Grains.h"
#include "Lines/Texture/TextureExtractor.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {

namespace {

using Regions = std::vector<CLineObject>;

// Text whose strokes come out thinner than this was treated too roughly.
constexpr int MinStroke = 4;

// For every row of an image, the regions that cross it, from left to right.
std::vector<std::vector<const CLineObject*>> RegionsByRow(const Regions& regions, int height)
{
    std::vector<const CLineObject*> sorted;
    for (const CLineObject& region : regions)
        sorted.push_back(&region);
    std::ranges::stable_sort(sorted, {}, [](const CLineObject* region) { return region->rect.left; });

    // The rows of a region index this vector directly, so the regions must have been clipped to
    // the image before.
    std::vector<std::vector<const CLineObject*>> rows(height);
    for (const CLineObject* region : sorted)
        for (int y = region->rect.top; y < region->rect.bottom; ++y)
            rows[y].push_back(region);
    return rows;
}

// Of the size of the image, and black in the regions.
CRLEImage MaskOf(const Regions& regions, const CRLEImage& image)
{
    CRLEImageBuilder mask(image.Width());
    for (const auto& row : RegionsByRow(regions, image.Height())) {
        for (const CLineObject* region : row)
            mask.AddRun(region->rect.left, region->rect.right);
        mask.EndRow();
    }
    return mask.Build();
}

CRLEImage PasteThrough(const CRLEImage& mask, const CRLEImage& inside, const CRLEImage& outside)
{
    return UniteRLEImages(IntersectRLEImages(inside, mask), SubtractRLEImages(outside, mask));
}

CSeparatedTexture SplitGrains(const CRLEImage& image, const Regions& regions, Connectivity connectivity)
{
    // Areas are not cut at the regions, so one that juts out of a region is found whole and stays
    // text, unless another region contains it.
    const CConnectedAreas found = ExtractConnectedAreas(image, connectivity);
    const auto regionsOfRow = RegionsByRow(regions, image.Height());
    std::vector<bool> isGrain;
    for (const CConnectedArea& area : found.areas) {
        // A region that contains an area also crosses its top row, so no other regions need
        // testing. The flags follow the order of found.areas, by whose index they are looked up
        // below.
        isGrain.push_back(std::ranges::any_of(
            regionsOfRow[area.rect.top],
            [&](const CLineObject* region) {
                return region->rect.Contains(area.rect) && GrainLimitsOf(*region).Admits(area);
            }));
    }
    return { KeepAreas(image, found, [&](int area) { return !isGrain[area]; }),
             KeepAreas(image, found, [&](int area) { return isGrain[area]; }) };
}

// Erodes the image so that a screen falls apart into grains, takes those out and dilates the text back.
CSeparatedTexture OpenAndSplit(const CRLEImage& image, const Regions& regions, int erosion)
{
    CRect bounds;
    for (const CLineObject& region : regions)
        bounds |= region.rect;
    // The split is blank outside these bounds. That does not matter to Take, which reads it only
    // inside the regions.
    CRLEImage eroded = ClearOutsideRect(image, bounds);
    WidenRuns(eroded, -erosion);
    eroded = KeepVerticallySupported(ErodeDown(eroded, erosion));
    CSeparatedTexture split = SplitGrains(eroded, regions, Connectivity::FourWithoutSinglePixels);
    // Has to follow the split, since dilation could join the grains to each other and to the
    // letters again. Only the text is dilated back; the texture keeps its eroded shape.
    split.text = DilateSquare(split.text, erosion);
    return split;
}

// Whether the typical run in the rows of the rectangle is shorter than `stroke`.
bool IsThin(const CIndexedImage& image, const CRect& rect, int stroke)
{
    constexpr int LengthLimit = 64;
    CHistogram lengths(0, LengthLimit - 1);
    int sum = 0;
    for (const CRLERow& row : image.Rows(rect.top, rect.bottom)) {
        for (const CRLERun run : row) {
            // Runs that span the rectangle are left out, and so are those of 64 pixels or more,
            // for which the histogram has no counter.
            if (run.Length() < std::min(LengthLimit, rect.Width())) {
                ++lengths[run.Length()];
                sum += run.Length();
            }
        }
    }
    if (sum == 0)
        return false;

    // A mean length of 5 sets the limit to 7, so lengths 1 to 6 compete. A mean that rounds to 1
    // leaves none to try, and the typical length stays 0, which counts as thin.
    const int limit = std::min(Vsk::RoundDivide(sum, lengths.Total()) * 3 / 2, LengthLimit);
    int typical = 0;
    for (int length = 1, bestScore = 0; length < limit; ++length) {
        // More than four fifths of the best score so far is enough to win, which favours longer
        // runs: if length 3 scored 100, length 5 becomes the typical one with 81 but not with 80.
        const int score = 3 * lengths[length] + lengths.At(length + 1);
        if (5 * score > 4 * bestScore)
            typical = length;
        bestScore = std::max(bestScore, score);
    }
    return typical < stroke;
}

// Tries the rough treatment of each kind first, and a gentler one where that would damage the text.
class CTextureRemover {
public:
    CTextureRemover(const CRLEImage& image, int resolution)
        : scale_(resolution), result_{ image, CRLEImage::Blank(image.Width(), image.Height()) }
    {
    }

    void RemoveScreens(const Regions& regions, bool areDense)
    {
        // A dense screen is eroded by 2 and, where the text suffers, by 1 instead; any other
        // screen by 1 and then by 0. The second result is taken without a test.
        const int erosion = areDense ? 2 : 1;
        const Regions damaged = TakeUnless(OpenAndSplit(result_.text, regions, erosion), regions,
                                           [&](const CIndexedImage& text, const CLineObject& region) {
                                               // The stroke asked for grows with the erosion: 4
                                               // after an erosion of 1, and 5 after an erosion of
                                               // 2.
                                               return IsThin(text, region.rect, MinStroke + erosion - 1)
                                                      || (areDense && AreLettersBroken(text, region.rect));
                                           });
        if (!damaged.empty())
            Take(OpenAndSplit(result_.text, damaged, erosion - 1), damaged);
    }

    void RemoveSpecks(const Regions& regions)
    {
        const auto isThin = [](const CIndexedImage& text, const CLineObject& region) {
            return IsThin(text, region.rect, MinStroke);
        };
        const Regions damaged = TakeUnless(OpenAndSplit(result_.text, regions, 0), regions, isThin);
        if (damaged.empty())
            return;
        // Regions of Specks that come out thin even now are not taken at all and keep their
        // pixels, whereas TouchingSpecks are taken whatever their strokes look like.
        TakeUnless(SplitGrains(result_.text, damaged, Connectivity::Four), damaged,
                   [&](const CIndexedImage& text, const CLineObject& region) {
                       return region.kind == TextureKind::Specks && isThin(text, region);
                   });
    }

    const CSeparatedTexture& Result() const { return result_; }

private:
    bool AreLettersBroken(const CIndexedImage& text, const CRect& rect) const
    {
        // At a resolution of 300 the limits are 1600 pixels and a size of 500, which leaves room
        // for letters, and a measured size below 20 counts as broken.
        return MeasureGrains(FindAreasInRect(text, rect, Connectivity::Four), scale_.speck.Times(100)).size
               < scale_.smallestLetter;
    }

    void Take(const CSeparatedTexture& split, const Regions& regions)
    {
        // Outside the mask both images keep what earlier steps gave them.
        const CRLEImage mask = MaskOf(regions, split.text);
        result_ = { PasteThrough(mask, split.text, result_.text), PasteThrough(mask, split.texture, result_.texture) };
    }

    // Returns the regions that were not taken.
    template <class IsDamaged>
    Regions TakeUnless(const CSeparatedTexture& split, const Regions& regions, IsDamaged isDamaged)
    {
        // The regions are judged on the text of the new split, before any of it reaches result_.
        const CIndexedImage text(split.text);
        Regions damaged;
        Regions sound;
        for (const CLineObject& region : regions)
            (isDamaged(text, region) ? damaged : sound).push_back(region);
        Take(split, sound);
        return damaged;
    }

    CTextureScale scale_;
    CSeparatedTexture result_;
};

} // namespace

CSeparatedTexture RemoveTexture(const CRLEImage& image, const Regions& regions, int resolution)
{
    using enum TextureKind;
    CTextureRemover remover(image, resolution);
    for (const TextureKind kind : { DenseScreen, Screen, TouchingSpecks, Specks }) {
        Regions ofKind;
        for (CLineObject region : regions) {
            region.rect &= image.Rect();
            if (region.kind == kind && !region.rect.IsEmpty())
                ofKind.push_back(region);
        }
        if (ofKind.empty())
            continue;
        if (IsScreen(kind))
            remover.RemoveScreens(ofKind, kind == DenseScreen);
        else
            remover.RemoveSpecks(ofKind);
    }
    return remover.Result();
}

CRLEImage RestoreSparseTexture(const CSeparatedTexture& separated, const Regions& regions, const CRect& band)
{
    const CIndexedImage texture(separated.texture);
    Regions sparse;
    for (CLineObject part : regions) {
        part.rect &= band & texture.Rect();
        if (IsScreen(part.kind) || part.rect.IsEmpty())
            continue;
        const auto count = std::ssize(FindAreasInRect(texture, part.rect, ConnectivityOf(part.kind)));
        // A part 100 wide and 20 high gets back up to 10 areas. One that is more than twice as
        // high as wide gets none, as its limit is 0. Empty parts were skipped above, so the height
        // is not 0 here.
        if (count > 0 && count <= 2 * part.rect.Width() / part.rect.Height())
            sparse.push_back(part);
    }
    return UniteRLEImages(separated.text, IntersectRLEImages(separated.texture, MaskOf(sparse, separated.text)));
}

} // namespace Kestrel
