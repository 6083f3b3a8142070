#include "Images/Rle/RLEMorphology.h"
#include "Lines/Texture/Grains.h"
#include "Lines/Texture/TextureExtractor.h"
#include "Platform/Vsk/Arithmetic.h"

namespace Kestrel {

namespace {

using Regions = std::vector<CLineObject>;

// Text whose strokes come out thinner than this was treated too roughly.
constexpr int MinStroke = 4;

CSeparatedTexture SplitGrains(const CRLEImage& image, const Regions& regions, Connectivity connectivity)
{
    const CConnectedAreas found = ExtractConnectedAreas(image, connectivity);
    std::vector<bool> isGrain;
    for (const CConnectedArea& area : found.areas) {
        isGrain.push_back(std::ranges::any_of(regions, [&](const CLineObject& region) {
            return region.rect.Contains(area.rect) && GrainLimitsOf(region).Admits(area);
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
    CRLEImage eroded = ClearOutsideRect(image, bounds);
    WidenRuns(eroded, -erosion);
    eroded = KeepVerticallySupported(ErodeDown(eroded, erosion));
    CSeparatedTexture split = SplitGrains(eroded, regions, Connectivity::FourWithoutSinglePixels);
    split.text = DilateSquare(split.text, erosion);
    return split;
}

// Whether the typical run in the rows of the rectangle is shorter than `stroke`.
bool IsThin(const CRLEImage& image, const CRect& rect, int stroke)
{
    constexpr int LengthLimit = 64;
    CHistogram lengths(0, LengthLimit - 1);
    int sum = 0;
    for (const CRLERow& row : image.Rows(rect.top, rect.bottom)) {
        for (const CRLERun run : row) {
            if (run.Length() < std::min(LengthLimit, rect.Width())) {
                ++lengths[run.Length()];
                sum += run.Length();
            }
        }
    }
    if (sum == 0)
        return false;

    const int limit = std::min(Vsk::RoundDivide(sum, lengths.Total()) * 3 / 2, LengthLimit);
    int typical = 0;
    for (int length = 1, bestScore = 0; length < limit; ++length) {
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
        const int erosion = areDense ? 2 : 1;
        const CSeparatedTexture rough = OpenAndSplit(result_.text, regions, erosion);
        const Regions damaged = TakeUnless(rough, regions, [&](const CLineObject& region) {
            return IsThin(rough.text, region.rect, MinStroke + erosion - 1)
                   || (areDense && AreLettersBroken(rough.text, region.rect));
        });
        if (!damaged.empty())
            TakeUnless(OpenAndSplit(result_.text, damaged, erosion - 1), damaged,
                       [](const CLineObject&) { return false; });
    }

    void RemoveSpecks(const Regions& regions)
    {
        const CSeparatedTexture rough = OpenAndSplit(result_.text, regions, 0);
        const Regions damaged = TakeUnless(
            rough, regions, [&](const CLineObject& region) { return IsThin(rough.text, region.rect, MinStroke); });
        if (damaged.empty())
            return;
        const CSeparatedTexture gentle = SplitGrains(result_.text, damaged, Connectivity::Four);
        TakeUnless(gentle, damaged, [&](const CLineObject& region) {
            return region.kind == TextureKind::Specks && IsThin(gentle.text, region.rect, MinStroke);
        });
    }

    const CSeparatedTexture& Result() const { return result_; }

private:
    bool AreLettersBroken(const CRLEImage& text, const CRect& rect) const
    {
        return MeasureGrains(FindAreasInRect(text, rect, Connectivity::Four), scale_.speck.Times(100)).size
               < scale_.smallestLetter;
    }

    // Returns the regions that were not taken.
    template <class IsDamaged>
    Regions TakeUnless(const CSeparatedTexture& split, const Regions& regions, IsDamaged isDamaged)
    {
        Regions damaged;
        for (const CLineObject& region : regions) {
            if (isDamaged(region)) {
                damaged.push_back(region);
            } else {
                result_.text = PasteRect(split.text, result_.text, region.rect);
                result_.texture = PasteRect(split.texture, result_.texture, region.rect);
            }
        }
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
    CRLEImage text = separated.text;
    for (const CLineObject& region : regions) {
        const CRect part = region.rect & band;
        if (IsScreen(region.kind) || part.IsEmpty())
            continue;
        const auto count = std::ssize(FindAreasInRect(separated.texture, part, ConnectivityOf(region.kind)));
        if (count > 0 && count <= 2 * part.Width() / part.Height())
            text = UniteRLEImages(text, ClearOutsideRect(separated.texture, part));
    }
    return text;
}

} // namespace Kestrel
