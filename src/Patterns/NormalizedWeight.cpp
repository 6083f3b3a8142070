/*
 * Turns the distances that the classifiers found for one variant into a single confidence. A
 * distance becomes a percentile through the store for the text type, the percentile goes through a
 * curve of its classifier, and the mean of the curve values, held within 0 to 100, is the weight.
 * Without any percentile the confidence of the cache serves, if there is one, and otherwise the
 * weight stays empty. A separate helper decides a vote between two counts.
 */
#include "Patterns/NormalizedWeight.h"

#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Raster/RasterPatterns.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Platform/Vsk/Setup.h"

#include <cmath>

namespace Kestrel {
namespace {

const Vsk::CCacheSetup<bool> FullRecognitionForNormalizedWeights("Kestrel\\Logs", "FullRecognitionForNormalizedWeights",
                                                                 false);

constexpr int MaxWeight = 100;

// A falling hyperbola that turns the percentile of a classifier into its say in the weight.
struct CWeightCurve {
    float scale;
    float shift;
    float valueAtZero;

    // The bracket moves the hyperbola so that it gives valueAtZero at the percentile 0.
    float operator()(int percentile) const { return scale / (percentile + shift) - (scale / shift - valueAtZero); }
};

// Each reaches 0 at the percentile 90, but for the omnifont curve, which would at 300.
CWeightCurve GetRasterCurve()
{
    // For a curve that starts at v and reaches 0 at p, the shift is p / 2 * (sqrt(1 + 4 * scale /
    // (p * v)) - 1). Here 4 * 9000 / (90 * 350) is 8/7, hence the 15/7. A change of scale or start
    // value needs a new shift.
    return { 9000, (std::sqrt(15.F / 7) - 1) * 45, 350 };
}

CWeightCurve GetOmnifontCurve()
{
    return { 10000, (std::sqrt(35.F / 27) - 1) * 150, 450 };
}

CWeightCurve GetContourCurve()
{
    return { 20000, (std::sqrt(41.F / 9) - 1) * 45, 250 };
}

// `cell` is null unless missing answers are to be found.
template <class Store, class Measure>
std::optional<int> GetPercentile(const CRecVariant& variant, VariantFlag classifier, const CClassifierAnswer& answer,
                                 const CRecognizerImage* cell, TextTypes textType, Measure measure)
{
    if (variant.Has(classifier))
        return GetPatterns<Store>(textType).GetNormalizedWeight(variant.grid, answer.distance);
    // Past this point the cell exists, which the measuring functions rely on when they dereference
    // it.
    if (cell == nullptr)
        return std::nullopt;
    const Store& store = GetPatterns<Store>(textType);
    return store.HasPatterns(variant.grid) ? store.GetNormalizedWeight(variant.grid, measure(store).distance)
                                           : std::nullopt;
}

} // namespace

CNormalizedWeight CalculateNormalizedWeight(const CRecVariant& variant, const CMetricImage& image, TextTypes textType,
                                            bool fullRecognition)
{
    using enum VariantFlag;
    if (variant.Has(Assigned))
        return {};
    const bool isOnlyMerged = variant.Has(Merged) && !variant.flags.HasAny({ Cache, Omnifont, Raster, Contour });
    // The cell is only built when missing answers are wanted, and an empty image leaves it null,
    // so nothing is measured then.
    const auto cell =
        (fullRecognition || isOnlyMerged) && !image.IsEmpty() ? Vsk::MakeObject<CRecognizerImage>(image) : nullptr;

    float sum = 0;
    int count = 0;
    const auto consider = [&](std::optional<int> percentile, const CWeightCurve& curve) -> std::optional<int> {
        // A classifier without a percentile adds to neither sum nor count, so its silence does not
        // lower the mean.
        if (!percentile)
            return std::nullopt;
        sum += curve(*percentile);
        ++count;
        return MaxWeight - *percentile;
    };
    const auto findRaster = [&](const CRasterPatterns& store) {
        return store.FindBestPattern(variant.grid, *cell, store.MakeCompareCode(*cell));
    };
    const auto findOmnifont = [&](const COmnifontPatterns& store) {
        return store.FindBestPatternOfGrapheme(variant.grid, *cell, true);
    };
    const auto findContour = [&](const CContourPatterns& store) {
        return store.GetDistance(variant.grid, *cell, true);
    };

    CNormalizedWeight result;
    result.raster =
        consider(GetPercentile<CRasterPatterns>(variant, Raster, variant.raster, cell.get(), textType, findRaster),
                 GetRasterCurve());
    result.omnifont = consider(
        GetPercentile<COmnifontPatterns>(variant, Omnifont, variant.omnifont, cell.get(), textType, findOmnifont),
        GetOmnifontCurve());
    result.contour =
        consider(GetPercentile<CContourPatterns>(variant, Contour, variant.contour, cell.get(), textType, findContour),
                 GetContourCurve());

    // Raster and contour percentiles of 50 give about 45.8 and 56.1, so the weight is 50 after
    // truncation. Curves start above 100 and can fall below 0, hence the clamp. The cache
    // confidence counts double, so 50 already gives the full weight.
    if (count > 0)
        result.weight = std::clamp(static_cast<int>(sum / count), 0, MaxWeight);
    else if (variant.Has(Cache))
        result.weight = std::min(2 * variant.cache.confidence, MaxWeight);
    return result;
}

bool IsFullRecognitionForNormalizedWeights()
{
    return FullRecognitionForNormalizedWeights.Get();
}

CountComparison CompareCountsWithMargin(int first, int second, int abstaining)
{
    // The margin is a quarter of all votes, rounded up, but at least 2. Counts of 9 and 2 with 1
    // abstaining give 3, and 3 * 2 <= 2 * (9 - 3), so the first prevails; 6 against 3 also gives
    // 3, but 9 <= 6 fails and the vote is undecided.
    const int margin = std::max(2, (first + second + abstaining + 3) / 4);
    if (3 * second <= 2 * (first - margin))
        return CountComparison::FirstPrevails;
    return 3 * first <= 2 * (second - margin) ? CountComparison::SecondPrevails : CountComparison::Undecided;
}

} // namespace Kestrel
