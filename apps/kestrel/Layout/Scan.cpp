#include "Layout/Scan.h"

#include "Layout/Enlargement.h"
#include "Layout/Legibility.h"
#include "Layout/Median.h"
#include "Layout/Pictures.h"
#include "Layout/Rulings.h"
#include "Layout/Shades.h"
#include "Layout/TextChains.h"
#include "Layout/Textures.h"
#include "Layout/Threshold.h"
#include "Layout/UnusualPrint.h"

#include <cmath>
#include <numbers>
#include <numeric>
#include <utility>

namespace Kestrel {

namespace {

// How far the threshold lies from the fainter strokes towards white.
constexpr double LetterLightness = 0.6;
// A page whose letters are rated lower is binarized anew.
constexpr double PoorLetters = 0.5;
// At a lighter shade the strokes of a dense character run together, and the small loops of Thai fill.
constexpr double IdeographLightness = 0.42;
constexpr double ThaiLightness = 0.42;
constexpr int MinIdeographThreshold = 150;
constexpr int MaxIdeographThreshold = 175;
constexpr double MaxSlopeToKeep = 0.025;
// Gray print lower than this loses its shape when binarized, unless it is enlarged first.
constexpr int MinGrayLetterSize = 18;
// Enlarging bilevel print adds nothing to it, but it does round off its steps.
constexpr int MinBilevelLetterSize = 15;
constexpr int EnlargedLetterSize = 24;
// The teeth and loops of Arabic are small beside its letters.
constexpr int MinJoinedLetterSize = 23;
constexpr int EnlargedJoinedLetterSize = 46;
constexpr double MaxEnlargedPixels = 60e6;
// Gray print gains a little more up to this size, which is worth it as long as the picture stays small.
constexpr int AmpleLetterSize = 36;
constexpr double MaxAmplePixels = 8e6;
// On the light side, so that hairlines survive.
constexpr int ResampledBilevelThreshold = 150;
constexpr int MiddleGray = 128;
constexpr int White = 255;

int Lighten(int shade, double shareTowardsWhite)
{
    return int(std::lerp(shade, White, shareTowardsWhite));
}

// Halfway between the levels of ink and paper; nothing is ink on a page without contrast.
int FindThreshold(const CPix& gray)
{
    constexpr int MinContrast = 30;
    // Leptonica's function for a whole picture would copy it twice.
    NUMA* shades = pixGetGrayHistogram(gray.get(), 1);
    l_float32 ink = 0, paper = 0;
    const bool isFound = numaSplitDistribution(shades, 0, nullptr, &ink, &paper, nullptr, nullptr, nullptr) == 0;
    numaDestroy(&shades);
    return isFound && paper - ink >= MinContrast ? int(ink + paper) / 2 : MiddleGray / 2;
}

double ChooseScale(int letterSize, bool isGray, bool isJoined, const CRect& picture)
{
    constexpr double LeastUsefulScale = 1.1;
    const auto scaleTo = [&](int size, double maxPixels) {
        return std::min(double(size) / letterSize, std::sqrt(maxPixels / double(picture.Area())));
    };
    const int minSize = isGray ? MinGrayLetterSize : isJoined ? MinJoinedLetterSize : MinBilevelLetterSize;
    const int enlargedSize = isJoined && !isGray ? EnlargedJoinedLetterSize : EnlargedLetterSize;
    const double scale = std::max(letterSize < minSize ? scaleTo(enlargedSize, MaxEnlargedPixels) : 1,
                                  isGray ? scaleTo(AmpleLetterSize, MaxAmplePixels) : 1);
    return scale >= LeastUsefulScale ? scale : 1;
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
    BOX rows{ .x = 0, .y = std::clamp(middle - height / 2, 0, HeightOf(gray) - height), .w = width, .h = height };
    return Own(pixClipRectangle(gray.get(), &rows, nullptr));
}

double MeasureStrokeWidth(const CPix& bilevel)
{
    const int ink = CountInk(bilevel);
    const int rim = ink - CountInk(Own(pixErodeBrick(nullptr, bilevel.get(), 2, 2)));
    return double(ink) / std::max(rim, 1);
}

// Their strokes are so thin that the hairlines and the ring of the full stop will have fallen apart.
bool HasFaintIdeographs(const CPix& bilevel, std::span<const CBlob> blobs)
{
    constexpr double MinStrokeWidth = 0.052; // in ideographs
    const std::optional<int> size = MeasureIdeographSize(blobs);
    return size && MeasureStrokeWidth(bilevel) < MinStrokeWidth * *size;
}

// Where the pen strokes of Arabic are hardly two pixels wide, the joints of the letters have broken.
bool HasFaintJoints(const CPix& bilevel)
{
    constexpr double MinStrokeWidth = 2.2; // in pixels
    return MeasureStrokeWidth(bilevel) < MinStrokeWidth;
}

CPix ToGray(const CPix& picture)
{
    return pixGetDepth(picture.get()) == 8 ? picture : Own(pixConvertTo8(picture.get(), 0));
}

// Each step lets go of the picture before it, which may be large.
CPix Resample(CPix gray, const CScanTransform& transform)
{
    if (transform.scale != 1)
        gray = Enlarge(gray, float(transform.scale));
    if (const float angle = float(-transform.angle); angle != 0) {
        gray = Own(pixEmbedForRotation(gray.get(), angle, L_BRING_IN_WHITE, WidthOf(gray), HeightOf(gray)));
        gray = Own(pixRotateAM(gray.get(), angle, L_BRING_IN_WHITE));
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
            const double down = (y + 0.5 - scan.bottom / 2.0) / scale;
            const int left = int(input.right / 2.0 + across * std::cos(turn) - down * std::sin(turn));
            const int top = int(input.bottom / 2.0 + across * std::sin(turn) + down * std::cos(turn));
            result |= CRect(left, top, left + 1, top + 1);
        }
    }
    return rect.IsEmpty() ? CRect() : (result & input).Shifted(origin.x, origin.y);
}

CScan::CScan(PIX* picture, Lettering lettering)
    : isIdeographic_(lettering == Lettering::Ideographic),
      isJoined_(lettering == Lettering::Joined),
      hasHairlineStems_(lettering == Lettering::Square || lettering == Lettering::Ideographic),
      isStacked_(lettering == Lettering::Stacked)
{
    CPix bilevel = Load(picture);
    if (gray && letterSize && lettering == Lettering::Cased && RateLetters(blobs, *letterSize) < PoorLetters)
        bilevel = BinarizeAnew(bilevel);
    transform.input = CRect(0, 0, pixGetWidth(picture), pixGetHeight(picture));
    transform.scale = letterSize ? ChooseScale(*letterSize, gray != nullptr, isJoined_, rect) : 1;
    transform.angle = std::abs(slope) > MaxSlopeToKeep ? std::atan(slope) : 0;
    // Nothing of the kind is worth the time for a picture without text.
    const auto hasWord = [&] {
        return isIdeographic_ || std::ranges::any_of(FindTextChains(blobs, rect, *letterSize), IsEvidentText);
    };
    if ((transform.scale != 1 || transform.angle != 0) && !(letterSize && hasWord())) {
        transform = { .input = transform.input, .isOnItsSide = transform.isOnItsSide };
        slope = 0;
        LevelBlobs(blobs, slope);
    } else if (transform.scale != 1 || transform.angle != 0) {
        const bool isGray = gray != nullptr;
        const CPix changed = Resample(isGray ? std::move(gray) : ToGray(bilevel), transform);
        gray = isGray ? changed : nullptr;
        const CPix level = Binarize(changed, threshold);
        Measure(level, FindBlobs(level));
    }
    transform.scan = rect;
}

CPix CScan::Load(PIX* picture)
{
    CPix bilevel = Own(pixGetSpp(picture) == 4 ? pixRemoveAlpha(picture) : pixClone(picture));
    bilevel = Own(pixRemoveColormap(bilevel.get(), REMOVE_CMAP_BASED_ON_SRC));
    threshold = ResampledBilevelThreshold;
    if (pixGetDepth(bilevel.get()) > 1) {
        const CPix plain = ToGray(bilevel);
        // In a strip that is lower than any letter, there is nothing to even out by.
        if (HeightOf(plain) >= MinLetterHeight && HasShades(plain)) {
            gray = EvenOut(plain, hasHairlineStems_);
            const int faintStroke = FindFaintStroke(gray);
            threshold = isIdeographic_ ? std::clamp(Lighten(faintStroke, IdeographLightness), MinIdeographThreshold,
                                                    MaxIdeographThreshold)
                                       : Lighten(faintStroke, isStacked_ ? ThaiLightness : LetterLightness);
        }
        bilevel = gray ? Binarize(gray, threshold) : Binarize(plain, FindThreshold(plain));
    }
    const CPix uncleaned = std::exchange(bilevel, RemoveLonePixels(bilevel));
    std::vector<CBlob> found = FindBlobs(bilevel);
    if (!gray && ((isIdeographic_ && HasFaintIdeographs(bilevel, found)) || (isJoined_ && HasFaintJoints(bilevel)))) {
        bilevel = Own(pixDilateBrick(nullptr, uncleaned.get(), 2, 2));
        found = FindBlobs(bilevel);
    }
    if (const CPix panels = FindInvertedPanels(bilevel, found)) {
        bilevel = Own(pixXor(nullptr, bilevel.get(), panels.get()));
        found = FindBlobs(bilevel);
        if (gray)
            pixCombineMasked(gray.get(), Own(pixInvert(nullptr, gray.get())).get(), panels.get());
    }
    if (isIdeographic_)
        LayColumnsOnTheirSide(bilevel, found);
    Measure(bilevel, std::move(found));
    return bilevel;
}

// Faded print falls apart at the usual threshold, and coarse or blurred print runs together.
CPix CScan::BinarizeAnew(const CPix& bilevel)
{
    const CPix sample = CutSample(gray, blobs);
    const int usual = threshold;
    double best = RateLetters(FindBlobs(Binarize(sample, usual)), *letterSize);
    bool isBetterSharp = false;
    for (const bool isSharp : { false, true }) {
        const CPix picture = isSharp ? Sharpen(sample) : sample;
        const int faintStroke = FindFaintStroke(picture);
        for (const double lightness : { 0.35, 0.45, LetterLightness, 0.75, 0.84 }) {
            const int candidate = Lighten(faintStroke, lightness);
            const double rating = RateLetters(FindBlobs(Binarize(picture, candidate)), *letterSize);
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
    const CPix better = RemoveLonePixels(Binarize(gray, threshold));
    Measure(better, FindBlobs(better));
    return better;
}

// The rightmost column becomes the first line.
void CScan::LayColumnsOnTheirSide(CPix& bilevel, std::vector<CBlob>& found)
{
    constexpr int CounterClockwise = -1;
    const std::optional<int> size = MeasureIdeographSize(found);
    transform.isOnItsSide = size && IsSetInColumns(found, *size);
    if (transform.isOnItsSide) {
        marginLines = FindMarginLines(found, *size);
        bilevel = Own(pixCopy(nullptr, bilevel.get()));
        for (const CRect& line : { marginLines.head, marginLines.foot }) {
            pixRasterop(bilevel.get(), line.left, line.top, line.Width(), line.Height(), PIX_CLR, nullptr, 0, 0);
            if (gray)
                pixRasterop(gray.get(), line.left, line.top, line.Width(), line.Height(), PIX_SET, nullptr, 0, 0);
        }
        bilevel = Own(pixRotate90(bilevel.get(), CounterClockwise));
        gray = gray ? Own(pixRotate90(gray.get(), CounterClockwise)) : nullptr;
        found = FindBlobs(bilevel);
    }
}

void CScan::Measure(const CPix& bilevel, std::vector<CBlob> found)
{
    rect = CRect(0, 0, WidthOf(bilevel), HeightOf(bilevel));
    std::optional<std::vector<CBlob>> joined = isIdeographic_ ? std::nullopt : JoinDots(bilevel, found);
    blobs = std::move(joined ? *joined : found);
    RemoveScreens(blobs, rect);
    // The pieces of ideographs lie as close together as the grains of a picture.
    if (!isIdeographic_)
        RemoveTextures(blobs, rect);
    slope = MeasureSlope(blobs);
    LevelBlobs(blobs, slope);
    letterSize = isIdeographic_ ? MeasureLetterSizeByIdeographs(blobs) : MeasureLetterSize(blobs);
    if (letterSize && IsNoise(blobs, rect, *letterSize))
        letterSize.reset();
    if (letterSize) {
        rules = FindRules(blobs, slope, *letterSize);
        DissolveRulings(blobs, *letterSize, isIdeographic_);
        if (isIdeographic_)
            RemovePictures(blobs, rect, *letterSize);
        LevelBlobs(blobs, slope);
        if (!isIdeographic_)
            RemoveBrokenRules(blobs, *letterSize);
    }
}

} // namespace Kestrel
