#include "Layout/Picture/Scan.h"

#include "Layout/Ink/TextChains.h"
#include "Layout/Median.h"
#include "Layout/Picture/PictureSteps.h"
#include "Layout/Picture/Pictures.h"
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

// They stand on the base line and are all of one height, which parts of Arabic words are not.
std::vector<CBlob> FindAlefs(std::span<const CBlob> blobs)
{
    std::vector<CBlob> alefs;
    std::ranges::copy_if(blobs, std::back_inserter(alefs), [](const CBlob& blob) {
        return blob.Height() > MinLetterHeight && blob.Height() > 3 * blob.Width() && blob.Height() < 15 * blob.Width();
    });
    return alefs;
}

// That of the small letters which go with them.
std::optional<int> MeasureLetterSizeByIdeographs(std::span<const CBlob> blobs)
{
    const std::optional<int> size = MeasureIdeographSize(blobs);
    return size ? std::optional(*size * 3 / 5) : std::nullopt;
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

CRect CScanTransform::ToInput(const CRect& rect) const
{
    const double turn = angle + (isOnItsSide ? std::numbers::pi / 2 : 0);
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
    if (gray && letterSize && *letterSize < VerySmallLetters && lettering != Lettering::Ideographic && HasWord()) {
        transform.scale = ChooseScale(*letterSize, true, Traits[int(lettering)], rect);
        if (transform.scale != 1)
            bilevel = BringOutPrint(Enlarge(ToGray(plain), float(transform.scale)));
    }
    EnlargeAndTurn(bilevel);
    Straighten();
    transform.scan = rect;
}

CPix CScan::BringOutPrint(const CPix& picture)
{
    CPix bilevel = InvertPanels(Binarize(picture));
    if (lettering_ == Lettering::Ideographic)
        bilevel = LayColumnsOnTheirSide(std::move(bilevel));
    FindPrint(bilevel);
    return lettering_ == Lettering::Cased ? KeepMoreLettersWhole(std::move(bilevel)) : bilevel;
}

CPix CScan::Binarize(const CPix& picture)
{
    const CLetteringTraits& traits = Traits[int(lettering_)];
    const auto chooseThreshold = [&] {
        return std::clamp(Lighten(FindFaintStroke(gray), traits.lightness), traits.minThreshold, traits.maxThreshold);
    };
    CPix bilevel = picture;
    threshold = ResampledBilevelThreshold;
    CPix plain;
    if (pixGetDepth(bilevel.get()) > 1) {
        plain = ToGray(bilevel);
        // In a strip that is lower than any letter, there is nothing to even out by.
        if (HeightOf(plain) >= MinLetterHeight && HasShades(plain)) {
            // The dense characters of other scripts suffer more from softening than from grain.
            gray = EvenOut(plain, traits.hasHairlineStems, lettering_ == Lettering::Cased);
            threshold = chooseThreshold();
        }
        bilevel = gray ? Kestrel::Binarize(gray, threshold) : Kestrel::Binarize(plain, FindThreshold(plain));
    }
    const CPix uncleaned = std::exchange(bilevel, RemoveLonePixels(bilevel));
    blobs = FindBlobs(bilevel);
    if (gray && WhitenGrain(gray, blobs)) {
        threshold = chooseThreshold();
        bilevel = RemoveLonePixels(Kestrel::Binarize(gray, threshold));
        blobs = FindBlobs(bilevel);
    }
    if (gray && lettering_ != Lettering::Ideographic && BlackenPaleRules(gray, plain, bilevel, blobs)) {
        bilevel = RemoveLonePixels(Kestrel::Binarize(gray, threshold));
        blobs = FindBlobs(bilevel);
    }
    if (!gray && lettering_ == Lettering::Joined && HasFaintStrokes(bilevel)) {
        bilevel = Own(pixDilateBrick(nullptr, uncleaned.get(), 2, 2));
        blobs = FindBlobs(bilevel);
    }
    return bilevel;
}

CPix CScan::InvertPanels(CPix bilevel)
{
    if (const CPix panels = FindInvertedPanels(bilevel, blobs)) {
        bilevel = Own(pixXor(nullptr, bilevel.get(), panels.get()));
        blobs = FindBlobs(bilevel);
        if (gray)
            pixCombineMasked(gray.get(), Own(pixInvert(nullptr, gray.get())).get(), panels.get());
    }
    return bilevel;
}

// The rightmost column becomes the first line.
CPix CScan::LayColumnsOnTheirSide(CPix bilevel)
{
    constexpr int CounterClockwise = -1;
    const std::optional<int> size = MeasureIdeographSize(blobs);
    transform.isOnItsSide = size && IsSetInColumns(blobs, *size);
    if (transform.isOnItsSide) {
        marginLines = FindMarginLines(blobs, *size);
        bilevel = Own(pixCopy(nullptr, bilevel.get()));
        for (const CRect& line : { marginLines.head, marginLines.foot }) {
            pixRasterop(bilevel.get(), line.left, line.top, line.Width(), line.Height(), PIX_CLR, nullptr, 0, 0);
            if (gray)
                pixRasterop(gray.get(), line.left, line.top, line.Width(), line.Height(), PIX_SET, nullptr, 0, 0);
        }
        bilevel = Own(pixRotate90(bilevel.get(), CounterClockwise));
        gray = gray ? Own(pixRotate90(gray.get(), CounterClockwise)) : nullptr;
        blobs = FindBlobs(bilevel);
    }
    return bilevel;
}

void CScan::FindPrint(const CPix& bilevel)
{
    const bool isIdeographic = lettering_ == Lettering::Ideographic;
    rect = CRect(0, 0, WidthOf(bilevel), HeightOf(bilevel));
    if (std::optional<std::vector<CBlob>> joined = isIdeographic ? std::nullopt : JoinDots(bilevel, blobs))
        blobs = std::move(*joined);
    RemoveScreens(blobs, rect);
    // The pieces of ideographs lie as close together as the grains of a picture.
    if (!isIdeographic)
        RemoveTextures(blobs, rect);
    constexpr size_t MinAlefs = 30; // fewer tell the slope less well than all letters
    const std::vector<CBlob> alefs = lettering_ == Lettering::Joined ? FindAlefs(blobs) : std::vector<CBlob>();
    const bool hasAlefs = alefs.size() >= MinAlefs;
    slope = MeasureSlope(hasAlefs ? alefs : blobs);
    // The words of a short table may seem to slope when it is level.
    if (lettering_ == Lettering::Joined && !hasAlefs)
        slope = std::min(slope, MeasureSlope(alefs),
                         [](double one, double other) { return std::abs(one) < std::abs(other); });
    LevelBlobs(blobs, slope);
    letterSize = isIdeographic ? MeasureLetterSizeByIdeographs(blobs)
                 : hasAlefs    ? Median(alefs, &CBlob::Height)
                               : MeasureLetterSize(blobs);
    if (letterSize && IsNoise(blobs, rect, *letterSize))
        letterSize.reset();
    if (letterSize)
        TakeAwayRules();
    // What passed for letters may all have been rules.
    if (blobs.empty())
        letterSize.reset();
}

// Faded print falls apart at the usual threshold, and coarse or blurred print runs together.
CPix CScan::KeepMoreLettersWhole(CPix bilevel)
{
    constexpr double PoorLetters = 0.5;
    if (!gray || !letterSize || RateLetters(blobs, *letterSize) >= PoorLetters)
        return bilevel;
    const CPix sample = CutSample(gray, blobs);
    const int usual = threshold;
    double best = RateLetters(FindBlobs(Kestrel::Binarize(sample, usual)), *letterSize);
    bool isBetterSharp = false;
    for (const bool isSharp : { false, true }) {
        const CPix picture = isSharp ? Sharpen(sample) : sample;
        const int faintStroke = FindFaintStroke(picture);
        for (const double lightness : { 0.35, 0.45, LetterLightness, 0.75, 0.84 }) {
            const int candidate = Lighten(faintStroke, lightness);
            const double rating = RateLetters(FindBlobs(Kestrel::Binarize(picture, candidate)), *letterSize);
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
        return bilevel;
    bilevel = RemoveLonePixels(Kestrel::Binarize(gray, threshold));
    blobs = FindBlobs(bilevel);
    FindPrint(bilevel);
    return bilevel;
}

bool CScan::HasWord() const
{
    return lettering_ == Lettering::Ideographic
           || std::ranges::any_of(FindTextChains(blobs, rect, *letterSize), IsEvidentText);
}

void CScan::EnlargeAndTurn(const CPix& bilevel)
{
    constexpr double MaxSlopeToKeep = 0.025;
    constexpr double MinScaleToSharpen = 2;
    const double scale = letterSize ? ChooseScale(*letterSize, gray != nullptr, Traits[int(lettering_)], rect) : 1;
    const double angle = std::abs(slope) > MaxSlopeToKeep ? std::atan(slope) : 0;
    if (scale == 1 && angle == 0)
        return;
    // Nothing of the kind is worth the time for a picture without text.
    if (!letterSize || !HasWord()) {
        slope = 0;
        LevelBlobs(blobs, slope);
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
    const CPix level = Kestrel::Binarize(changed, threshold);
    blobs = FindBlobs(level);
    FindPrint(level);
}

// Only a camera sees a page so curved that its lines can't be followed as they are.
void CScan::Straighten()
{
    constexpr size_t MinLetters = 200;
    constexpr double MaxDepth = 1.5; // in letters; shallower bends are followed line by line
    if (!gray || !letterSize || lettering_ != Lettering::Cased)
        return;
    std::vector<CBlob> letters = blobs;
    std::erase_if(letters, [&](const CBlob& blob) {
        return 5 * blob.Height() < 3 * *letterSize || std::max(blob.Width(), blob.Height()) > 3 * *letterSize;
    });
    if (letters.size() < MinLetters)
        return;
    const CBend bend(letters);
    if (bend.Depth(slope) <= MaxDepth * *letterSize)
        return;
    transform.bend = bend;
    gray = bend.Straighten(gray);
    const CPix bilevel = Kestrel::Binarize(gray, threshold);
    blobs = FindBlobs(bilevel);
    FindPrint(bilevel);
}

void CScan::TakeAwayRules()
{
    const bool isIdeographic = lettering_ == Lettering::Ideographic;
    std::vector<CBlob> brokenRules =
        isIdeographic ? std::vector<CBlob>() : TakeOutBrokenRules(blobs, rect, *letterSize);
    LevelBlobs(brokenRules, slope);
    rules = FindRules(blobs, brokenRules, slope, *letterSize);
    DissolveRulings(blobs, *letterSize, lettering_);
    if (isIdeographic)
        RemovePictures(blobs, rect, *letterSize);
    LevelBlobs(blobs, slope);
    if (isIdeographic)
        return;
    FreeTextFromPictures(blobs, slope, *letterSize);
    RemovePiecesOfRules(blobs, rules, *letterSize);
}

} // namespace Kestrel
