#include "Lines/Texture/FalseGray.h"

#include "Lines/Texture/RasterFilter.h"

#include <algorithm>
#include <numeric>

namespace Kestrel {

namespace {

constexpr int MinCellSide = 4;
constexpr int MinStripeWidth = 60;
// A cell with fewer per cent of the other colour is all black or all white.
constexpr int ImpurityPercent = 3;

// What the filter must do to a stripe for it to be shaded text.
struct CStripeRule {
    int stripes;
    // In per cent: the black that stays, of what there was and of the whole stripe.
    int minKept;
    int minCover;
    double maxShorteningAcross;
};
constexpr CStripeRule StrictRule{ .stripes = 8, .minKept = 40, .minCover = 15, .maxShorteningAcross = 0.1 };
constexpr CStripeRule LenientRule{ .stripes = 2, .minKept = 10, .minCover = 0, .maxShorteningAcross = 0.25 };

// Of the mean run, in pixels.
constexpr double MinStroke = 0.95;
constexpr double MinLengthening = 0.3;
constexpr double MaxShorteningDown = 0.1;
// Solid black keeps most of its pixels, and its runs grow far more than those of letters.
constexpr int SolidKeptPercent = 75;
constexpr double SolidLengthening = 10;

// How many small cells of a region are all black, all white, or neither.
struct CCensus {
    int full = 0;
    int mixed = 0;
    int empty = 0;

    bool IsGray() const { return full + mixed > 5 * empty && empty + mixed > 15 * full; }
};

CCensus TakeCensus(const CRLEImage& image, const CRect& region, int cellWidth, int cellHeight)
{
    CCensus census;
    const CRLERun* rows = image.Row(region.top);
    for (int top = region.top; top + cellHeight <= region.bottom; top += cellHeight) {
        const std::vector<int> columns = CalculateRLEColumnHistogram(rows, image.Width(), cellHeight);
        for (int left = region.left; left + MinCellSide <= region.right; left += cellWidth) {
            const int right = std::min(left + cellWidth, region.right);
            const int black = std::accumulate(columns.begin() + left, columns.begin() + right, 0);
            const int percent = 100 * black / ((right - left) * cellHeight);
            ++(percent >= 100 - ImpurityPercent ? census.full
               : percent < ImpurityPercent      ? census.empty
                                                : census.mixed);
        }
        rows = SkipRLERows(rows, cellHeight);
    }
    return census;
}

bool IsStillGray(const CCensus& before, const CCensus& after)
{
    return after.empty <= 10 * before.empty && (after.empty < 3 * before.empty || after.IsGray());
}

// The mean length of the runs that can be strokes, across and down.
struct CStrokeLengths {
    CStrokeLengths(const CRLEImage& image, int xHeight)
        : across(MeanOf(image, xHeight)), down(MeanOf(image.Transpose(), xHeight))
    {
    }

    static double MeanOf(const CRLEImage& image, int xHeight)
    {
        const CRunCount strokes = image.CountShortRuns(std::max(2 * xHeight - 1, 0));
        return static_cast<double>(strokes.pixels) / std::max(strokes.runs, 1);
    }

    double across;
    double down;
};

// Where the filter took dots from around strokes, much of the black is left and the runs have become longer on average.
bool IsShadedText(const CRLEImage& filtered, CRLEImage original, int xHeight, bool isLenient)
{
    original.CloseGaps(2);
    const std::int64_t keptTimes100 = std::int64_t(100) * filtered.GetTotalBlackPixelCount();
    const std::int64_t black = original.GetTotalBlackPixelCount();
    const CStripeRule& rule = isLenient ? LenientRule : StrictRule;
    if (keptTimes100 < std::max(rule.minKept * black, rule.minCover * filtered.Rect().Area()))
        return false;

    const CStrokeLengths before(original, xHeight);
    const CStrokeLengths after(filtered, xHeight);
    const double gain = after.across + after.down - (before.across + before.down);
    if (after.across < MinStroke || gain < MinLengthening || before.across > after.across + rule.maxShorteningAcross
        || before.down > after.down + MaxShorteningDown)
        return false;
    const bool isSolidBlack = keptTimes100 > SolidKeptPercent * black && gain > SolidLengthening;
    return isLenient || !isSolidBlack;
}

bool HasShadedText(const CRLEImage& filtered, const CRLEImage& original, const CRect& region, int xHeight,
                   bool isLenient)
{
    int stripeCount = (isLenient ? LenientRule : StrictRule).stripes;
    while (stripeCount > 1 && region.Width() / stripeCount < MinStripeWidth)
        stripeCount /= 2;
    const int width = region.Width() / stripeCount;

    int shaded = 0;
    for (int i = 0; i < stripeCount; ++i) {
        const int left = region.left + i * width;
        const CRect stripe(left, region.top, i + 1 < stripeCount ? left + width : region.right, region.bottom);
        shaded += IsShadedText(filtered.Crop(stripe), original.Crop(stripe), xHeight, isLenient);
    }
    return isLenient ? shaded > 0 : shaded == stripeCount;
}

} // namespace

CRLEImage RemoveFalseGray(const CRLEImage& image, int resolution, int xHeight, FalseGrayExtent extent)
{
    const bool isLenient = extent == FalseGrayExtent::PartOfLine;
    const int cellWidth = 20 * resolution / 300;
    const int cellHeight = 6 * resolution / 300;
    if (cellHeight < MinCellSide || (!isLenient && (image.Width() < 6 * cellWidth || xHeight < 3 * cellHeight)))
        return {};
    const CRect black = image.GetBlackBounds();
    if (black.IsEmpty() || 5 * black.Height() <= 6 * xHeight)
        return {};

    const CRect region = black.Inflated(3 * cellWidth / 2, cellHeight / 2) & image.Rect();
    const CCensus before = TakeCensus(image, region, cellWidth, cellHeight);
    if (!before.IsGray())
        return {};
    CRLEImage filtered = FilterRaster(FilterRaster(CRasterImage(image), 5), 4).CreateRLEImage();
    if (IsStillGray(before, TakeCensus(filtered, region, cellWidth, cellHeight)))
        return {};
    filtered.CloseGaps(1);
    return HasShadedText(filtered, image, region, xHeight, isLenient) ? filtered : CRLEImage();
}

} // namespace Kestrel
