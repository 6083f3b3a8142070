/*
 * Learns one linear template for each cluster and writes the templates as the records of a raster
 * store. The constructor averages the pixels of each cluster, and MakeTemplate turns the averages
 * into small integer weights with a normalizer and an offset that bring all templates to one scale
 * of distances. GetDistance measures in that scale. Fill adapts copies of the templates to the
 * scale of the store, and fits the percentiles to converted distances of some of the samples.
 */
#include "General/RasterLearner.h"

#include "General/Percentiles.h"
#include "Parallel.h"
#include "Platform/Vsk/Archive.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Kestrel {
namespace {

constexpr int ScaleBits = CRasterPattern::CScale::ScaleBits;
constexpr int TypicalDistance = CRasterScale().typical;
constexpr int StrangerDistance = CRasterScale().stranger;
// Of the negative image; beyond it, a scaled sum wraps round so far that it passes for a match.
constexpr int LargestDistance = 3500;
// Every pixel is taken to be wrong at least so often.
constexpr float Doubt = 0.08F;
// A template says less than the features do, so only the best of its samples count as typical.
constexpr float DistanceDiscount = 0.6F;
const std::vector<CCurvePoint> QualityLine = {
    { 0, 50 }, { 97, 46 }, { 130, 40 }, { 160, 25 }, { 200, 0 }, { 255, -20 }
};

// For each pixel, the share of the members in which it is black. There must be at least one
// member, and one that is listed twice counts twice.
std::vector<float> GetBlackShares(const CGeneralSamples& samples, std::span<const size_t> members)
{
    std::vector<float> shares(samples.Shape().rows * samples.Shape().columns);
    for (const size_t sample : members)
        std::ranges::transform(shares, samples.GetPixels(sample), shares.begin(), std::plus());
    for (float& share : shares)
        share /= static_cast<float>(members.size());
    return shares;
}

// Doubt keeps the result finite at both ends: a share of 1 gives log(1.08 / 0.08), about 2.6, a
// share of 0 the negative of that, and one half gives 0.
float GetLogOdds(float share)
{
    return std::log((share + Doubt) / (1 - share + Doubt));
}

} // namespace

// A straight line through both pairs of anchors, which also goes on outside them. With typical 300
// and stranger 600, a distance of 565 becomes 300 + 185 * 300 / 370 = 450.
int CRasterScale::Convert(int distance) const
{
    return typical + (distance - TypicalDistance) * (stranger - typical) / (StrangerDistance - TypicalDistance);
}

CRasterLearner::CRasterLearner(const CGeneralSamples& samples, std::span<const CCluster> clusters)
    : samples_(samples), templates_(samples.Graphemes().size())
{
    // Two samples from each cluster stand for all cells, so large clusters do not dominate the
    // average. A cluster of one sample gives it twice.
    std::vector<size_t> strangers;
    for (const CCluster& cluster : clusters)
        strangers.insert(strangers.end(), { cluster.samples.front(), cluster.samples.back() });
    const std::vector<float> usual = GetBlackShares(samples, strangers);

    std::vector<CTemplate> made(clusters.size());
    // Each task writes only its own slot. The lists by grapheme are filled afterwards on one
    // thread, because clusters of the same grapheme share a list.
    ParallelFor(clusters.size(), 16, [&](size_t i) {
        made[i] =
            MakeTemplate(clusters[i].id, GetBlackShares(samples, clusters[i].samples), usual, samples.Shape().columns);
    });
    for (size_t i = 0; i < clusters.size(); ++i)
        templates_[clusters[i].grapheme].push_back(std::move(made[i]));
}

CRasterLearner::CTemplate CRasterLearner::MakeTemplate(const CPatId& id, std::span<const float> own,
                                                       std::span<const float> usual, int columns)
{
    // The running sums of a row must fit a byte.
    const int largestWeight = UINT8_MAX / columns;
    // A pixel that is black in the whole cluster, and usually as often black as white, gets
    // exactly the largest weight.
    const float gain = static_cast<float>(largestWeight) / GetLogOdds(1);
    CTemplate made{ id };
    float ownSum = 0;
    float usualSum = 0;
    float leastSum = 0;
    for (size_t i = 0; i < own.size(); ++i) {
        // Only half of the usual log odds is taken off, so a pixel that is black everywhere still
        // counts for something. The clamp is needed because the difference can reach one and a
        // half times the largest weight.
        const long weight = std::lround(gain * (GetLogOdds(own[i]) - GetLogOdds(usual[i]) / 2));
        made.weights.push_back(static_cast<int16_t>(std::clamp<long>(weight, -largestWeight, largestWeight)));
        ownSum += own[i] * made.weights[i];
        usualSum += usual[i] * made.weights[i];
        // The lowest sum that any image can reach: black wherever the weight is negative, and
        // white elsewhere.
        leastSum += std::min<float>(made.weights[i], 0);
    }
    // The distance is NeutralDistance - (offset + 2 * sum) * normalizer, in units of the scale.
    const float slope =
        std::min((StrangerDistance - TypicalDistance) / (2 * std::max(ownSum - usualSum, 8.F * largestWeight)),
                 (LargestDistance - TypicalDistance) / (2 * (ownSum - leastSum)));
    // The first bound on the slope puts the usual image at StrangerDistance, the second keeps the
    // worst image within LargestDistance, and the smaller one wins. If ownSum exceeds usualSum by
    // 370 and the first bound holds, the slope is 0.5, and a sum 100 below ownSum gives 380 + 100
    // = 480.
    made.normalizer = static_cast<int32_t>(std::ldexp(slope, ScaleBits));
    // Chosen so that a sum of ownSum lands on TypicalDistance, whatever the slope.
    made.offset = static_cast<int16_t>((CRasterPattern::NeutralDistance - TypicalDistance) / slope - 2 * ownSum);
    return made;
}

// The samples of a speck, such as an apostrophe, have little in common once they are stretched. Their template is then
// so steep that a cross would match it better than perfectly, and end the search.
CRasterLearner::CTemplate CRasterLearner::Temper(CTemplate made)
{
    constexpr int TemperedBest = 200;
    constexpr int TypicalScore = (CRasterPattern::NeutralDistance - TypicalDistance) << ScaleBits;
    int64_t bestSum = 0;
    for (const int weight : made.weights)
        bestSum += std::max(weight, 0);
    // The distance of the ideal image, which is black exactly where the weights are positive.
    const int64_t best = CRasterPattern::NeutralDistance - ((made.offset + 2 * bestSum) * made.normalizer >> ScaleBits);
    if (best < 0) {
        // Flattens the slope about TypicalDistance until the ideal image is at TemperedBest. A
        // best of -100 scales the normalizer by 180 / 480, and 380 - 480 * 0.375 is 200.
        const auto normalizer = static_cast<int32_t>(int64_t{ made.normalizer } * (TypicalDistance - TemperedBest)
                                                     / (TypicalDistance - best));
        // Needs both the old and the new normalizer, so the old one is replaced only afterwards.
        made.offset = static_cast<int16_t>(made.offset + TypicalScore / normalizer - TypicalScore / made.normalizer);
        made.normalizer = normalizer;
    }
    return made;
}

CRasterLearner::CTemplate CRasterLearner::Rescale(CTemplate made, const CRasterScale& scale)
{
    made.normalizer = static_cast<int32_t>(int64_t{ made.normalizer } * (scale.stranger - scale.typical)
                                           / (StrangerDistance - TypicalDistance));
    constexpr int Neutral = CRasterPattern::NeutralDistance;
    // Moves the offset by what Convert does to the neutral distance. It is counted in units of the
    // new normalizer, which must therefore be set first.
    made.offset =
        static_cast<int16_t>(made.offset + ((Neutral - scale.Convert(Neutral)) << ScaleBits) / made.normalizer);
    return made;
}

// Uses the templates as MakeTemplate left them, so the result is in the learner's own scale and
// needs Convert for any other. It is never negative, and is INT32_MAX for a grapheme without
// templates.
int CRasterLearner::GetDistance(size_t grapheme, std::span<const uint8_t> pixels) const
{
    int64_t best = INT32_MAX;
    for (const auto& [id, weights, normalizer, offset] : templates_[grapheme]) {
        const int64_t sum = std::inner_product(weights.begin(), weights.end(), pixels.begin(), 0);
        best = std::min(best, CRasterPattern::NeutralDistance - ((offset + 2 * sum) * normalizer >> ScaleBits));
    }
    return static_cast<int>(std::max<int64_t>(best, 0));
}

void CRasterLearner::Fill(CGeneralRasterPatterns& store, const CGridSet& graphemes, const CRasterScale& scale,
                          int handicap) const
{
    constexpr size_t SampleStep = 8;
    Vsk::CArchive records;
    std::vector<int> distances;
    for (size_t grapheme = 0; grapheme < templates_.size(); ++grapheme) {
        if (!graphemes.Has(samples_.Graphemes()[grapheme].grid))
            continue;
        for (const CTemplate& made : templates_[grapheme]) {
            // Temper comes first because its constants are in the learner's scale.
            const auto [id, weights, normalizer, offset] = Rescale(Temper(made), scale);
            const size_t start = records.Position();
            id.Write(records);
            records.Write<int32_t>(normalizer);
            records.Write<int16_t>(offset);
            const std::vector<uint8_t> plain =
                CRasterPattern::MakeRecord(samples_.Shape(), id, std::vector<int>(weights.begin(), weights.end()), 0);
            // The id, normalizer and offset written above replace the start of the plain record,
            // and only the bytes after them are copied from it. Both must therefore have the same
            // layout.
            records.WriteBytes(std::span(plain).subspan(records.Position() - start));
        }
        for (size_t sample = samples_.First(grapheme); sample < samples_.End(grapheme); sample += SampleStep)
            distances.push_back(
                static_cast<int>(DistanceDiscount * scale.Convert(GetDistance(grapheme, samples_.GetPixels(sample)))));
    }
    std::vector<CCurvePoint> qualities = QualityLine;
    for (CCurvePoint& point : qualities)
        point.y -= handicap;
    CRasterShape shape = samples_.Shape();
    shape.distanceLimit = scale.limit;
    store.SetPatterns(shape, records.Bytes(), FitPercentiles(std::move(distances), std::move(qualities)));
}

} // namespace Kestrel
