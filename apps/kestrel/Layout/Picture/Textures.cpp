#include "Layout/Picture/PictureSteps.h"

#include "Layout/Median.h"

#include <algorithm>
#include <bitset>

namespace Kestrel {

namespace {

struct CGrainKind {
    int minHeight = 0;
    int maxHeight = 0;
    // In heights of the usual grain.
    double maxGap = 0;
    double maxRemoved = 0;
    int maxInterruption = 0; // in pixels
};

// A few letters of a heading are as large as a patch of leader dots.
void DropSparsePatches(const CPix& patches, const CBlobList& grains, int cell)
{
    constexpr int MinGrainsInPatch = 20;
    for (const CBlob& patch : FindBlobs(patches)) {
        const CRect box(patch.box.left * cell, patch.box.top * cell, patch.box.right * cell, patch.box.bottom * cell);
        const auto isWithin = [&](const CBlob* grain) { return box.Intersects(grain->scanBox); };
        if (std::ranges::count_if(grains, isWithin) < MinGrainsInPatch)
            Erase(patches, patch.pixels, patch.box.left, patch.box.top);
    }
}

void RemoveGrains(std::vector<CBlob>& blobs, const CRect& page, const CGrainKind& kind)
{
    constexpr size_t MinGrains = 400;
    constexpr int MinPatchSide = 9;
    CBlobList grains;
    for (const CBlob& blob : blobs)
        if (blob.Height() >= kind.minHeight && blob.Height() <= kind.maxHeight)
            grains.push_back(&blob);
    if (grains.size() < MinGrains)
        return;
    const int size = Median(grains, &CBlob::Height);
    const auto isRemovable = [&](const CBlob& blob) {
        return std::max(blob.Width(), blob.Height()) < kind.maxRemoved * size;
    };
    // A coarse picture of the grains, in which the usual one is a few pixels high.
    const int cell = std::max(2, size / 5);
    CPix mask = Own(pixCreate(page.right / cell + 1, page.bottom / cell + 1, 1));
    for (const CBlob* grain : grains) {
        if (const CRect& box = grain->scanBox; isRemovable(*grain)) {
            pixRasterop(mask.get(), box.left / cell, box.top / cell, box.Width() / cell + 1, box.Height() / cell + 1,
                        PIX_SET, nullptr, 0, 0);
        }
    }
    const int gap = int(kind.maxGap * size / cell) + 1;
    const int patch = MinPatchSide * size / cell;
    mask = Own(pixCloseSafeBrick(nullptr, mask.get(), gap, gap));
    mask = Open(mask, patch, patch);
    DropSparsePatches(mask, grains, cell);
    if (CountInk(mask) == 0)
        return;
    mask = Own(pixCloseSafeBrick(nullptr, mask.get(), patch, patch));
    // Letters break up a screen. Among them only grains of the usual size go, which spares their own dots.
    const int bridge = kind.maxInterruption / cell + 1;
    const CPix amongLetters = Own(pixCloseSafeBrick(nullptr, mask.get(), 1, bridge));
    std::erase_if(blobs, [&](const CBlob& blob) {
        const CRect& box = blob.scanBox;
        const CPix& area = std::max(blob.Width(), blob.Height()) <= size + 1 ? amongLetters : mask;
        return IsBlack(area, (box.left + box.right) / 2 / cell, (box.top + box.bottom) / 2 / cell) && isRemovable(blob);
    });
}

} // namespace

bool WhitenGrain(const CPix& even, std::span<const CBlob> blobs)
{
    constexpr int Core = 110;
    constexpr size_t MinGrains = 400, GrainsPerPrint = 3;
    constexpr int Fields = 8;    // in a row, and in a column
    constexpr int DotReach = 17; // of a letter, in pixels
    const auto isPale = [&](const CBlob& blob) {
        const CPix core = Binarize(Clip(even, blob.scanBox), Core);
        pixAnd(core.get(), core.get(), blob.pixels.get());
        return CountInk(core) == 0;
    };
    CBlobList grains, others;
    std::bitset<Fields * Fields> grainyFields;
    for (const CBlob& blob : blobs) {
        if (isPale(blob)) {
            grains.push_back(&blob);
            const CRect& box = blob.scanBox;
            grainyFields.set(size_t(Fields * box.top / HeightOf(even) * Fields + Fields * box.left / WidthOf(even)));
        } else {
            others.push_back(&blob);
            if (GrainsPerPrint * others.size() > blobs.size())
                return false;
        }
    }
    // Dirt and shadows are grainy too, but lie at the edges.
    if (grains.size() < MinGrains || grains.size() < GrainsPerPrint * others.size()
        || 4 * grainyFields.count() < 3 * grainyFields.size())
        return false;
    const CPix grain = Own(pixCreate(WidthOf(even), HeightOf(even), 1)), print = Own(pixCreateTemplate(grain.get()));
    for (const CBlob* blob : grains)
        Paint(grain, blob->pixels, blob->scanBox.left, blob->scanBox.top);
    for (const CBlob* blob : others)
        Paint(blob->Height() < MinLetterHeight ? grain : print, blob->pixels, blob->scanBox.left, blob->scanBox.top);
    // Faint dots and accents stand close to their letters.
    Erase(grain, Own(pixDilateBrick(nullptr, print.get(), DotReach, DotReach)), 0, 0);
    pixSetMasked(even.get(), grain.get(), White);
    return true;
}

CPix RemoveLonePixels(const CPix& bilevel)
{
    const CPix neighbours = Own(pixCreateTemplate(bilevel.get()));
    Paint(neighbours, bilevel, 0, -1);
    Paint(neighbours, bilevel, 0, 1);
    const CPix columns = Own(pixOr(nullptr, neighbours.get(), bilevel.get()));
    Paint(neighbours, columns, -1, 0);
    Paint(neighbours, columns, 1, 0);
    return Own(pixAnd(nullptr, neighbours.get(), bilevel.get()));
}

CPix SmoothRaggedPrint(PIX* picture)
{
    constexpr int Reach = 2; // in pixels, to each side
    constexpr int Ink = 102; // where three fifths of the surroundings are black
    const CPix gray = Own(pixConvertTo8(picture, 0));
    const CPix smooth = Own(pixBlockconvGray(gray.get(), nullptr, Reach, Reach));
    // Paper that is not white has its own shade of ink.
    return FindShade(gray, nullptr, 0.5) < 255 ? smooth : Binarize(smooth, Ink);
}

void RemoveScreens(std::vector<CBlob>& blobs, const CRect& page)
{
    // Text may be printed over a screen of fine dots, so there only the dots go.
    RemoveGrains(
        blobs, page,
        { .minHeight = 2, .maxHeight = MinLetterHeight + 2, .maxGap = 1.5, .maxRemoved = 2.5, .maxInterruption = 80 });
}

void RemoveTextures(std::vector<CBlob>& blobs, const CRect& page)
{
    RemoveGrains(blobs, page,
                 { .minHeight = MinLetterHeight, .maxHeight = page.bottom, .maxGap = 0.5, .maxRemoved = 10 });
}

// Counts the letters in low strips. From one strip to the next, what lies by chance differs by the root of twice its
// number, however dense it is, but the edge of a line makes a leap.
bool ShowsOnlyNoise(std::span<const CBlob> blobs, const CRect& page, int letterSize)
{
    constexpr int MinCount = 1000;
    constexpr int StripWidth = 30; // in letters
    constexpr double MaxLeap = 1.4;
    const int width = StripWidth * letterSize, height = std::max(letterSize / 2, 2);
    const int columns = page.right / width + 1;
    std::vector<int> counts(size_t(page.bottom / height + 1) * columns);
    int total = 0;
    for (const CBlob& blob : blobs) {
        const int x = (blob.box.left + blob.box.right) / 2, y = (blob.box.top + blob.box.bottom) / 2;
        if (2 * blob.Height() < letterSize || !page.Contains({ x, y, x + 1, y + 1 }))
            continue;
        ++counts[size_t(y / height) * columns + x / width];
        ++total;
    }
    int64_t leaps = 0;
    for (size_t strip = columns; strip < counts.size(); ++strip)
        leaps += int64_t{ counts[strip] - counts[strip - columns] } * (counts[strip] - counts[strip - columns]);
    return total >= MinCount && double(leaps) < MaxLeap * 2 * total;
}

} // namespace Kestrel
