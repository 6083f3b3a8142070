#include "Layout/Picture/Scan.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/Picture/PictureSteps.h"
#include "Layout/Picture/Rulings.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace Kestrel {

namespace {

struct CLetteringTraits {
    // How far the threshold lies from the fainter strokes towards white, and its limits. At a lighter shade the strokes
    // of a dense character run together, and the small loops of Thai fill.
    double lightness;
    int minThreshold, maxThreshold;
    // They look like the print of the other side.
    bool hasHairlineStems;
    // Lower print is enlarged to the other size, or gray print would lose its shape when binarized. That adds nothing
    // to bilevel print, but it does round off its steps. The teeth and loops of Arabic are small beside its letters.
    int minGraySize, enlargedGraySize;
    int minBilevelSize, enlargedBilevelSize;
};

constexpr double LetterLightness = 0.6;

// In the order of `Lettering`.
constexpr CLetteringTraits Traits[] = {
    { LetterLightness, 0, White, false, 18, 24, 15, 24 }, // cased
    { LetterLightness, 0, White, true, 18, 24, 15, 24 },  // square
    { 0.42, 0, White, false, 18, 24, 15, 24 },            // stacked
    { 0.55, 0, White, false, 27, 36, 23, 46 },            // joined
    { 0.42, 150, 175, true, 18, 24, 15, 24 },             // ideographic
};

// On the light side, so that hairlines survive.
constexpr int ResampledBilevelThreshold = 150;

int Lighten(int shade, double shareTowardsWhite)
{
    return int(std::lerp(shade, White, shareTowardsWhite));
}

// Halfway between the levels of ink and paper; nothing is ink on a page without contrast.
int FindThreshold(const CPix& gray)
{
    constexpr int MinContrast = 30;
    constexpr int MiddleGray = 128;
    // Leptonica's function for a whole picture would copy it twice.
    NUMA* shades = pixGetGrayHistogram(gray.get(), 1);
    l_float32 ink = 0, paper = 0;
    const bool isFound = numaSplitDistribution(shades, 0, nullptr, &ink, &paper, nullptr, nullptr, nullptr) == 0;
    numaDestroy(&shades);
    return isFound && paper - ink >= MinContrast ? int(ink + paper) / 2 : MiddleGray / 2;
}

double ChooseScale(int letterSize, bool isGray, const CLetteringTraits& traits, const CRect& picture)
{
    constexpr double LeastUsefulScale = 1.1;
    constexpr double MaxPixels = 60e6;
    constexpr double MaxSide = 32'000; // the library takes little more
    // Gray print gains a little more up to this size, which is worth it as long as the picture stays small.
    constexpr int AmpleLetterSize = 36;
    constexpr double MaxAmplePixels = 8e6;
    const auto scaleTo = [&](int size, double maxPixels) {
        return std::min({ double(size) / letterSize, std::sqrt(maxPixels / double(picture.Area())),
                          MaxSide / std::max(picture.Width(), picture.Height()) });
    };
    const int minSize = isGray ? traits.minGraySize : traits.minBilevelSize;
    const int enlargedSize = isGray ? traits.enlargedGraySize : traits.enlargedBilevelSize;
    const double scale = std::max(letterSize < minSize ? scaleTo(enlargedSize, MaxPixels) : 1,
                                  isGray ? scaleTo(AmpleLetterSize, MaxAmplePixels) : 1);
    return scale >= LeastUsefulScale ? scale : 1;
}

// The rows in the middle of the print, which tell how the letters of a large page come out.
CPix CutSample(const CPix& gray, std::span<const CBlob> blobs)
{
    constexpr int MaxPixels = 2'000'000;
    const int width = WidthOf(gray);
    const int height = std::clamp(MaxPixels / width, 1, HeightOf(gray));
    const int middle = Median(blobs, [](const CBlob& blob) { return blob.scanBox.top; });
    const int top = std::clamp(middle - height / 2, 0, HeightOf(gray) - height);
    return Clip(gray, { 0, top, width, top + height });
}

// Whether the strokes are so thin that the joints of Arabic will have broken.
bool HasFaintStrokes(const CPix& bilevel)
{
    constexpr double MinPenStroke = 2.2; // in pixels
    const int ink = CountInk(bilevel);
    const int rim = ink - CountInk(Own(pixErodeBrick(nullptr, bilevel.get(), 2, 2)));
    return ink < MinPenStroke * rim;
}

// Opaque, and without a colour map.
CPix MakePlain(PIX* picture)
{
    const CPix opaque = Own(pixGetSpp(picture) == 4 ? pixRemoveAlpha(picture) : pixClone(picture));
    return Own(pixRemoveColormap(opaque.get(), REMOVE_CMAP_BASED_ON_SRC));
}

CPix ToGray(const CPix& picture)
{
    return pixGetDepth(picture.get()) == 8 ? picture : Own(pixConvertTo8(picture.get(), 0));
}

// Each step lets go of the picture before it, which may be large.
CPix Resample(CPix gray, double scale, double angle)
{
    if (scale != 1)
        gray = Enlarge(gray, float(scale));
    if (const float turn = float(-angle); turn != 0) {
        gray = Own(pixEmbedForRotation(gray.get(), turn, L_BRING_IN_WHITE, WidthOf(gray), HeightOf(gray)));
        gray = Own(pixRotateAM(gray.get(), turn, L_BRING_IN_WHITE));
    }
    return gray;
}

} // namespace

CRect CScanTransform::ToPicture(const CRect& rect) const
{
    const double turn = angle + (isSetInColumns ? std::numbers::pi / 2 : 0);
    CRect result;
    for (const int x : { rect.left, rect.right - 1 }) {
        for (const int y : { rect.top, rect.bottom - 1 }) {
            const double across = (x + 0.5 - scan.right / 2.0) / scale;
            const double down = (y + 0.5 + bend.At(x, y) - scan.bottom / 2.0) / scale;
            const int left = int(input.right / 2.0 + across * std::cos(turn) - down * std::sin(turn));
            const int top = int(input.bottom / 2.0 + across * std::sin(turn) + down * std::cos(turn));
            result |= CRect(left, top, left + 1, top + 1);
        }
    }
    return rect.IsEmpty() ? CRect() : (result & input).Shifted(origin.x, origin.y);
}

CScan::CScan(PIX* picture, Lettering lettering) : lettering_(lettering)
{
    transform.input = CRect(0, 0, pixGetWidth(picture), pixGetHeight(picture));
    const CPix plain = MakePlain(picture);
    CPix bilevel = BringOutPrint(plain);
    // At its own size, evening out takes the thin strokes of very small print for dirt.
    constexpr int VerySmallLetters = 12;
    if (gray && print.letterSize && *print.letterSize < VerySmallLetters && lettering != Lettering::Ideographic
        && HasWord()) {
        transform.scale = ChooseScale(*print.letterSize, true, Traits[int(lettering)], print.area);
        if (transform.scale != 1)
            bilevel = BringOutPrint(Enlarge(ToGray(plain), float(transform.scale)));
    }
    EnlargeAndTurn(bilevel);
    Straighten();
    transform.scan = print.area;
}

CPix CScan::BringOutPrint(const CPix& picture)
{
    CBilevelPicture bilevel = InvertPanels(Binarize(picture));
    if (lettering_ == Lettering::Ideographic)
        bilevel = LayColumnsOnTheirSide(std::move(bilevel));
    const CPix pix = bilevel.pix;
    print = FindPrint(std::move(bilevel), lettering_);
    if (lettering_ == Lettering::Cased)
        KeepMoreLettersWhole();
    return pix;
}

CBilevelPicture CScan::Binarize(const CPix& picture)
{
    const CLetteringTraits& traits = Traits[int(lettering_)];
    const auto chooseThreshold = [&] {
        return std::clamp(Lighten(FindFaintStroke(gray), traits.lightness), traits.minThreshold, traits.maxThreshold);
    };
    threshold = ResampledBilevelThreshold;
    CPix plain;
    CPix uncleaned = picture;
    if (pixGetDepth(picture.get()) > 1) {
        plain = ToGray(picture);
        // In a strip that is lower than any letter, there is nothing to even out by.
        if (HeightOf(plain) >= MinLetterHeight && HasShades(plain)) {
            // The dense characters of other scripts suffer more from softening than from grain.
            gray = EvenOut(plain, traits.hasHairlineStems, lettering_ == Lettering::Cased);
            threshold = chooseThreshold();
        }
        uncleaned = gray ? Kestrel::Binarize(gray, threshold) : Kestrel::Binarize(plain, FindThreshold(plain));
    }
    CBilevelPicture bilevel(RemoveLonePixels(uncleaned));
    const auto binarizeAgain = [&] { bilevel = CBilevelPicture(RemoveLonePixels(Kestrel::Binarize(gray, threshold))); };
    if (gray && WhitenGrain(gray, bilevel.blobs)) {
        threshold = chooseThreshold();
        binarizeAgain();
    }
    if (gray && lettering_ != Lettering::Ideographic && BlackenPaleRules(gray, plain, bilevel.pix, bilevel.blobs))
        binarizeAgain();
    if (!gray && lettering_ == Lettering::Joined && HasFaintStrokes(bilevel.pix))
        bilevel = CBilevelPicture(Own(pixDilateBrick(nullptr, uncleaned.get(), 2, 2)));
    return bilevel;
}

CBilevelPicture CScan::InvertPanels(CBilevelPicture bilevel)
{
    const CPix panels = FindInvertedPanels(bilevel.pix, bilevel.blobs);
    if (!panels)
        return bilevel;
    if (gray)
        pixCombineMasked(gray.get(), Own(pixInvert(nullptr, gray.get())).get(), panels.get());
    return CBilevelPicture(Own(pixXor(nullptr, bilevel.pix.get(), panels.get())));
}

// The rightmost column becomes the first line.
CBilevelPicture CScan::LayColumnsOnTheirSide(CBilevelPicture bilevel)
{
    constexpr int CounterClockwise = -1;
    const std::optional<int> size = MeasureIdeographSize(bilevel.blobs);
    transform.isSetInColumns = size && IsSetInColumns(bilevel.blobs, *size);
    if (!transform.isSetInColumns)
        return bilevel;
    marginLines = FindMarginLines(bilevel.blobs, *size);
    const CPix columns = Own(pixCopy(nullptr, bilevel.pix.get()));
    for (const CRect& line : { marginLines.head, marginLines.foot }) {
        pixRasterop(columns.get(), line.left, line.top, line.Width(), line.Height(), PIX_CLR, nullptr, 0, 0);
        if (gray)
            pixRasterop(gray.get(), line.left, line.top, line.Width(), line.Height(), PIX_SET, nullptr, 0, 0);
    }
    gray = gray ? Own(pixRotate90(gray.get(), CounterClockwise)) : nullptr;
    return CBilevelPicture(Own(pixRotate90(columns.get(), CounterClockwise)));
}

// Faded print falls apart at the usual threshold, and coarse or blurred print runs together.
void CScan::KeepMoreLettersWhole()
{
    constexpr double PoorLetters = 0.5;
    if (!gray || !print.letterSize || RateLetters(print.blobs, *print.letterSize) >= PoorLetters)
        return;
    const CPix sample = CutSample(gray, print.blobs);
    const int usual = threshold;
    double best = RateLetters(FindBlobs(Kestrel::Binarize(sample, usual)), *print.letterSize);
    bool isBetterSharp = false;
    for (const bool isSharp : { false, true }) {
        const CPix picture = isSharp ? Sharpen(sample) : sample;
        const int faintStroke = FindFaintStroke(picture);
        for (const double lightness : { 0.35, 0.45, LetterLightness, 0.75, 0.84 }) {
            const int candidate = Lighten(faintStroke, lightness);
            const double rating = RateLetters(FindBlobs(Kestrel::Binarize(picture, candidate)), *print.letterSize);
            if (rating > best) {
                best = rating;
                threshold = candidate;
                isBetterSharp = isSharp;
            }
        }
    }
    if (isBetterSharp)
        gray = Sharpen(gray);
    else if (threshold == usual)
        return;
    print = FindPrint(CBilevelPicture(RemoveLonePixels(Kestrel::Binarize(gray, threshold))), lettering_);
}

bool CScan::HasWord() const
{
    return lettering_ == Lettering::Ideographic
           || std::ranges::any_of(FindTextChains(print.blobs, print.area, *print.letterSize), IsEvidentText);
}

void CScan::EnlargeAndTurn(const CPix& bilevel)
{
    constexpr double MaxSlopeToKeep = 0.025;
    constexpr double MinScaleToSharpen = 2;
    const double scale =
        print.letterSize ? ChooseScale(*print.letterSize, gray != nullptr, Traits[int(lettering_)], print.area) : 1;
    const double angle = std::abs(print.slope) > MaxSlopeToKeep ? std::atan(print.slope) : 0;
    if (scale == 1 && angle == 0)
        return;
    // Nothing of the kind is worth the time for a picture without text.
    if (!print.letterSize || !HasWord()) {
        print.slope = 0;
        LevelBlobs(print.blobs, print.slope);
        return;
    }
    transform.scale *= scale;
    transform.angle = angle;
    const bool isGray = gray != nullptr;
    CPix changed = Resample(isGray ? std::move(gray) : ToGray(bilevel), scale, angle);
    // Enlarging blurs, and the strokes of small ideographs run together.
    if (isGray && lettering_ == Lettering::Ideographic && scale >= MinScaleToSharpen)
        changed = Sharpen(changed);
    gray = isGray ? changed : nullptr;
    print = FindPrint(CBilevelPicture(Kestrel::Binarize(changed, threshold)), lettering_);
}

// Only a camera sees a page so curved that its lines can't be followed as they are.
void CScan::Straighten()
{
    constexpr size_t MinLetters = 200;
    constexpr double MaxDepth = 1.5; // in letters; shallower bends are followed line by line
    if (!gray || !print.letterSize || lettering_ != Lettering::Cased)
        return;
    std::vector<CBlob> letters = print.blobs;
    std::erase_if(letters, [&](const CBlob& blob) {
        return 5 * blob.Height() < 3 * *print.letterSize
               || std::max(blob.Width(), blob.Height()) > 3 * *print.letterSize;
    });
    if (letters.size() < MinLetters)
        return;
    const CBend bend(letters);
    if (bend.Depth(print.slope) <= MaxDepth * *print.letterSize)
        return;
    transform.bend = bend;
    gray = bend.Straighten(gray);
    print = FindPrint(CBilevelPicture(Kestrel::Binarize(gray, threshold)), lettering_);
}

} // namespace Kestrel
