/*
 * Keeps each template as real weights that learning nudges and as a rounded copy from which
 * distances are measured. Changes to the real weights must be followed by Round, which also renews
 * the totals that Measure relies on. GetDistance sees a change at once, but FindNearest searches
 * the table of the last Publish. That table has its records in the order of patterns_, so an index
 * into one serves for the other.
 */
#include "Training/RasterModel.h"

#include "Patterns/Features/FeaturePatternSet.h"
#include "Patterns/Stores/Vectorized.h"

#include <cmath>

namespace Kestrel {
namespace {

// The running sums of a row must fit in a byte.
constexpr int MaxWeight = UINT8_MAX / RasterSide;
// The first weights are the log-odds of black times this; no pixel is taken to be surer than the doubt allows.
constexpr float WeightPerLogOdds = 2.5F;
// A pixel that is black in the whole cluster gets 2.5 * ln(1.02 / 0.02), about 9.8, and one that
// is black in half of it gets 0. Without the doubt the logarithm would be infinite at either end.
constexpr float PixelDoubt = 0.02F;
constexpr float Rate = 0.15F;
// By the trainer's formula, a distance of 220 gives odds of e against "no letter", and 250 gives
// even odds.
constexpr CDistanceScale Scale{ 250, 30 };

} // namespace

CDistanceScale CRasterModel::GetScale() const
{
    return Scale;
}

KESTREL_VECTORIZED void CRasterModel::CPattern::Round()
{
    int sizes = 0;
    int sum = 0;
    for (size_t i = 0; i < weights.size(); ++i) {
        // The offset makes the sum positive, so that the cast, which cuts towards zero, rounds to
        // the nearest: -2.7 becomes 12.8, then 12, then -3.
        const int weight = static_cast<int>(weights[i] + (MaxWeight + 0.5F)) - MaxWeight;
        rounded[i] = static_cast<int8_t>(weight);
        sizes += std::abs(weight);
        sum += weight;
    }
    // A template whose weights all round to zero would otherwise make Measure divide by zero.
    total = std::max(sizes, 1);
    // Negative weights cancel out: 3, -2 and 1 have sizes 6 and sum 2, which gives 4.
    positive = (sizes + sum) / 2;
}

void CRasterModel::AddPattern(CCompactPatId id, std::span<const CSample* const> cluster)
{
    CPerPixel<int> counts{};
    for (const CSample* sample : cluster)
        for (size_t i = 0; i < counts.size(); ++i)
            counts[i] += sample->pixels[i];
    CPattern pattern{ id };
    for (size_t i = 0; i < counts.size(); ++i) {
        // The cluster must not be empty.
        const float black = static_cast<float>(counts[i]) / cluster.size();
        pattern.weights[i] = WeightPerLogOdds * std::log((black + PixelDoubt) / (1 - black + PixelDoubt));
    }
    pattern.Round();
    patterns_.push_back(pattern);
}

int CRasterModel::AddKnownPatterns(GridId grid)
{
    const auto [first, end] = known_.Index()[grid];
    for (int index = first; index < end; ++index) {
        CPattern& pattern = patterns_.emplace_back(
            CPattern{ CCompactPatId{ static_cast<int16_t>(grid), known_[index].GetId().number } });
        std::ranges::copy(known_[index].GetWeights(TrainedRasterShape), pattern.weights.begin());
        pattern.Round();
    }
    // Zero if the known table has none, which the trainer takes as an error.
    return end - first;
}

KESTREL_VECTORIZED int CRasterModel::Measure(const CPattern& pattern, const CPerPixel<uint8_t>& pixels)
{
    // Cannot overflow: 256 pixels of weight 15 make 3840.
    int16_t sum = 0;
    for (size_t i = 0; i < pixels.size(); ++i)
        sum = static_cast<int16_t>(sum + pattern.rounded[i] * pixels[i]);
    // Runs from 0, when just the pixels of positive weight are black, to twice the neutral
    // distance, when just those of negative weight are.
    return 2 * CRasterPattern::NeutralDistance * (pattern.positive - sum) / pattern.total;
}

KESTREL_VECTORIZED void CRasterModel::Move(CPattern& pattern, const CPerPixel<uint8_t>& pixels, float step,
                                           float agreement)
{
    // Bytes may alias anything, so without a local copy the compiler would have to assume that
    // writing a weight can change a pixel.
    const CPerPixel<uint8_t> black = pixels;
    for (size_t i = 0; i < black.size(); ++i) {
        // The distance is relative to the total weight, so any weight that grows thins out the others.
        const float weight = pattern.weights[i];
        // Follows the slope of the agreement, leaving out the division by the total. With step 0.1
        // and agreement 0.8, a weight of 5 rises to 5.02 on a black pixel and falls to 4.82 on a
        // white one.
        const float moved = weight + step * (static_cast<float>(2 * black[i] - 1) - std::copysign(agreement, weight));
        const float raised = moved < -MaxWeight ? -MaxWeight : moved;
        pattern.weights[i] = raised > MaxWeight ? MaxWeight : raised;
    }
}

int CRasterModel::GetDistance(int pattern, const CSample& sample) const
{
    return Measure(patterns_[pattern], sample.pixels);
}

int CRasterModel::GetGeometryPenalty(GridId grid, const CSample& sample) const
{
    return GetRasterGeometryPenalty(sample.cellGeometry, geometry_[grid]);
}

void CRasterModel::Attract(int pattern, const CSample& sample, float step)
{
    // Turns the distance into a value from 1 for a perfect match to -1 for the exact opposite.
    const float agreement = 1 - static_cast<float>(GetDistance(pattern, sample)) / CRasterPattern::NeutralDistance;
    Move(patterns_[pattern], sample.pixels, step * Rate, agreement);
    patterns_[pattern].Round();
}

// Replaces the whole table, so it must not run while other threads are in FindNearest; the trainer
// calls it before its parallel search.
void CRasterModel::Publish()
{
    std::vector<uint8_t> records;
    for (const CPattern& pattern : patterns_) {
        const std::vector<int> weights(pattern.rounded.begin(), pattern.rounded.end());
        const std::vector<uint8_t> record =
            CRasterPattern::MakeRecord(TrainedRasterShape, pattern.id.ToPatId(), weights, UnknownAttribute);
        records.insert(records.end(), record.begin(), record.end());
    }
    published_ = CRasterPatternTable(TrainedRasterShape, std::move(records));
}

std::vector<CCompactPatId> CRasterModel::FindNearest(const CSample& sample) const
{
    CRLEImageBuilder image(RasterSide);
    // A black pixel becomes a run of length one, a white one an empty run.
    for (int y = 0; y < RasterSide; ++y) {
        for (int x = 0; x < RasterSide; ++x)
            image.AddRun(x, x + sample.pixels[y * RasterSide + x]);
        image.EndRow();
    }
    // One buffer per thread, since the trainer searches for many samples in parallel.
    thread_local std::vector<CRasterMatch> matches;
    published_.FindMatches(image.Build(), matches);

    CNearestPatterns nearest(TrainedRasterShape.distanceLimit);
    for (const CRasterMatch& match : matches) {
        const CCompactPatId id = patterns_[match.index].id;
        // A match whose raster distance alone reaches the bound is dropped before its penalty is
        // worked out.
        if (match.distance >= nearest.Bound())
            continue;
        if (const int distance = match.distance + GetGeometryPenalty(id.grid, sample); distance < nearest.Bound())
            nearest.Insert({ id, distance });
    }
    std::vector<CCompactPatId> ids;
    for (const CPatternMatch& match : nearest)
        ids.push_back(match.id);
    return ids;
}

} // namespace Kestrel
