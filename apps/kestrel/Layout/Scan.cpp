#include "Layout/Scan.h"

#include "Layout/TextChains.h"

#include <cmath>
#include <numeric>

namespace Kestrel {

namespace {

constexpr double MaxSlopeToKeep = 0.025;
// Gray print lower than this loses its shape when binarized, unless it is enlarged first.
constexpr int MinGrayLetterSize = 18;
constexpr int EnlargedLetterSize = 24;
constexpr double MaxEnlargedPixels = 60e6;
constexpr int MiddleGray = 128;

CPix EvenOutBackground(const CPix& gray)
{
    constexpr int TileSide = 32;
    constexpr int InkLevel = 80;
    constexpr int MinPaperPixels = 100;
    constexpr int PaperLevel = 250;
    if (std::min(WidthOf(gray), HeightOf(gray)) < 6 * TileSide) {
        return gray;
    }
    PIX* even =
        pixBackgroundNorm(gray.get(), nullptr, nullptr, TileSide, TileSide, InkLevel, MinPaperPixels, PaperLevel, 2, 2);
    return even != nullptr ? Own(even) : gray;
}

// Halfway between the levels of ink and paper; nothing is ink on a page without contrast.
int FindThreshold(const CPix& gray)
{
    constexpr int MinContrast = 30;
    l_int32 threshold = 0, ink = 0, paper = 0;
    const bool isFound = pixSplitDistributionFgBg(gray.get(), 0, 1, &threshold, &ink, &paper, nullptr) == 0;
    return isFound && paper - ink >= MinContrast ? (ink + paper) / 2 : MiddleGray / 2;
}

CPix Binarize(const CPix& gray, int threshold)
{
    return Own(pixThresholdToBinary(gray.get(), threshold));
}

} // namespace

CRect CScanTransform::ToInput(const CRect& rect) const
{
    CRect result;
    for (const int x : { rect.left, rect.right - 1 }) {
        for (const int y : { rect.top, rect.bottom - 1 }) {
            const double across = (x + 0.5 - scan.right / 2.0) / scale;
            const double down = (y + 0.5 - scan.bottom / 2.0) / scale;
            const int left = int(input.right / 2.0 + across * std::cos(angle) - down * std::sin(angle));
            const int top = int(input.bottom / 2.0 + across * std::sin(angle) + down * std::cos(angle));
            result |= CRect(left, top, left + 1, top + 1);
        }
    }
    return rect.IsEmpty() ? CRect() : result & input;
}

CScan::CScan(PIX* picture)
{
    CPix opaque = Own(pixGetSpp(picture) == 4 ? pixRemoveAlpha(picture) : pixClone(picture));
    opaque = Own(pixRemoveColormap(opaque.get(), REMOVE_CMAP_BASED_ON_SRC));
    int threshold = MiddleGray;
    if (pixGetDepth(opaque.get()) > 1) {
        gray = EvenOutBackground(Own(pixConvertTo8(opaque.get(), 0)));
        threshold = FindThreshold(gray);
    }
    Measure(gray ? Binarize(gray, threshold) : opaque);
    transform.input = rect;

    if (gray && letterSize && *letterSize < MinGrayLetterSize) {
        const double room = std::sqrt(MaxEnlargedPixels / double(rect.Area()));
        transform.scale = std::max(1.0, std::min(double(EnlargedLetterSize) / *letterSize, room));
    }
    transform.angle = std::abs(slope) > MaxSlopeToKeep ? std::atan(slope) : 0;
    if (transform.scale != 1 || transform.angle != 0) {
        CPix changed = gray ? gray : Own(pixConvertTo8(opaque.get(), 0));
        changed = Own(pixScaleGrayLI(changed.get(), float(transform.scale), float(transform.scale)));
        changed = Own(pixRotate(changed.get(), float(-transform.angle), L_ROTATE_AREA_MAP, L_BRING_IN_WHITE,
                                WidthOf(changed), HeightOf(changed)));
        gray = gray ? changed : nullptr;
        Measure(Binarize(changed, threshold));
    }
    transform.scan = rect;
}

void CScan::Measure(const CPix& bilevel)
{
    rect = CRect(0, 0, WidthOf(bilevel), HeightOf(bilevel));
    blobs = FindBlobs(bilevel);
    slope = MeasureSlope(blobs);
    LevelBlobs(blobs, slope);
    letterSize = MeasureLetterSize(blobs);
}

} // namespace Kestrel
