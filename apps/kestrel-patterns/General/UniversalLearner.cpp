/*
 * Trains one pattern of means and weights for each cluster, so that samples come nearer to their
 * own grapheme than to its rivals. StartPatterns derives the patterns from the clusters'
 * statistics. Each round then packs them, scales them to the typical distance, measures every
 * sample, and corrects the patterns behind the risky ones. Training changes the float patterns and
 * the weights common to all, whereas standings and the final records use the packed copies, which
 * are stale until Rescale runs again.
 */
#include "General/UniversalLearner.h"

#include "Parallel.h"
#include "Platform/Vsk/Archive.h"
#include "Rendering/Random.h"
#include "Training/Sample.h"

#include <Eigen/Core>

#include <algorithm>
#include <array>
#include <cmath>

namespace Kestrel {
namespace {

using CArray = Eigen::Map<Eigen::ArrayXf>;

constexpr int RoundCount = 6;
// A cluster's own variances count as much as the usual ones when it has so many samples.
constexpr float VariancePrior = 40;
// How much of a loose cluster's greater spread is forgiven.
constexpr float SpreadTolerance = 0.3F;
// The risk falls by a factor of e when the logarithm of the ratio of the two distances grows by this.
constexpr float RiskWidth = 0.12F;
// Reached when the rival is about 1.6 times as far as the own pattern. Samples with a wider margin
// are not learnt from.
constexpr float LeastRisk = 0.02F;
constexpr float MeanRate = 0.06F;
constexpr float WeightRate = 0.03F;
constexpr float CommonWeightRate = 0.001F;
// In mean costs. A feature that a blot has thrown far off teaches no more than this.
constexpr float LargestCost = 6;
// A feature of this cost keeps its weight. It is below the mean, so a pattern that is pulled grows wider as a whole.
constexpr float NeutralCost = 0.8F;

// A view, not a copy: assigning to it changes the vector, which must outlive it.
CArray ToArray(std::vector<float>& values)
{
    return { values.data(), std::ssize(values) };
}

// Equal distances give one half, and a rival twice as far about 0.003. Adding 1 avoids a division
// by zero.
float ToRisk(float ownDistance, float rivalDistance)
{
    return 1 / (1 + std::pow((rivalDistance + 1) / (ownDistance + 1), 1 / RiskWidth));
}

} // namespace

float CSampleStanding::GetRisk() const
{
    return ToRisk(static_cast<float>(ownDistance), static_cast<float>(rivalDistance));
}

CUniversalLearner::CUniversalLearner(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                     std::span<const CCluster> clusters, std::vector<int> columns, int typicalDistance)
    : samples_(samples),
      statistics_(statistics),
      clusters_(clusters),
      columns_(std::move(columns)),
      features_(samples.Features().SelectColumns(columns_)),
      firstPatterns_(samples.Graphemes().size() + 1),
      commonWeights_(columns_.size(), static_cast<float>(typicalDistance) / static_cast<float>(columns_.size())),
      packed_(clusters.size(), columns_.size()),
      standings_(features_.GetCount())
{
    // Patterns have the order of the clusters, which must be grouped by ascending grapheme, with
    // at least one for each. Clusters of graphemes 0, 0, 1 give the bounds 0, 2, 3.
    for (int pattern = 0; pattern < std::ssize(clusters); ++pattern)
        firstPatterns_[clusters[pattern].grapheme + 1] = pattern + 1;
    StartPatterns();
    // The rate falls from 1 to 1/6 over the rounds. The last pass stops after measuring, so that
    // packed patterns and standings match the final weights.
    for (int round = 0;; ++round) {
        Rescale(typicalDistance);
        MeasureStandings(true);
        if (round == RoundCount)
            break;
        LearnFromRiskySamples(round, 1 - static_cast<float>(round) / RoundCount);
    }
}

void CUniversalLearner::StartPatterns()
{
    // A feature's usual variance depends on its mean: one that sits at the end of the scale hardly varies.
    constexpr size_t MeanSteps = 16;
    struct CUsual {
        float sum;
        float count;
    };
    std::vector<std::array<CUsual, MeanSteps>> usual(columns_.size());
    for (size_t i = 0; i < usual.size(); ++i)
        usual[i].fill({ VariancePrior * statistics_.Variances()[columns_[i]], VariancePrior });
    // Two units of the mean share a step, so 13.7 falls into step 6. Means must stay below 32.
    const auto getUsual = [&](size_t i, float mean) -> CUsual& { return usual[i][static_cast<size_t>(mean) / 2]; };

    for (const CCluster& cluster : clusters_) {
        const auto [means, variances] = MeasureMoments(features_, cluster.samples);
        const auto count = static_cast<float>(cluster.samples.size());
        for (size_t i = 0; i < means.size(); ++i) {
            getUsual(i, means[i]).sum += count * variances[i];
            getUsual(i, means[i]).count += count;
        }
        // The second member holds variances for now; the loop below turns them into weights once
        // the usual variances have been gathered from all clusters.
        patterns_.push_back({ means, variances });
    }
    ParallelFor(patterns_.size(), 64, [&](size_t pattern) {
        auto& [means, weights] = patterns_[pattern];
        const auto count = static_cast<float>(clusters_[pattern].samples.size());
        float logSpread = 0;
        for (size_t i = 0; i < means.size(); ++i) {
            const CUsual& prior = getUsual(i, means[i]);
            // The inverse of a blended variance. With 40 samples, an own variance of 2 and a usual
            // one of 4, it is 80 / (80 + 160), a third.
            weights[i] = (count + VariancePrior) / (count * weights[i] + VariancePrior * prior.sum / prior.count);
            logSpread -= std::log(weights[i] * statistics_.Variances()[columns_[i]]) / static_cast<float>(means.size());
        }
        // Takes back most of a cluster's overall spread but keeps the proportions between its
        // features. If its variances are twice those of the statistics, its weights end at 2 to
        // the power of -0.3, about 0.81 of the usual, instead of half.
        ToArray(weights) *= std::exp((1 - SpreadTolerance) * logSpread);
    });
}

void CUniversalLearner::Rescale(int typicalDistance)
{
    const auto pack = [&] {
        ParallelFor(patterns_.size(), 64, [&](size_t pattern) {
            std::vector<float> weights = patterns_[pattern].weights;
            ToArray(weights) *= ToArray(commonWeights_);
            std::ranges::copy(PackPattern(patterns_[pattern].means, weights), packed_[pattern].begin());
        });
    };
    pack();
    MeasureStandings(false);
    std::vector<int> distances;
    for (const CSampleStanding& standing : standings_)
        distances.push_back(standing.ownDistance);
    // Brings the median own distance to the typical one. A median of 349 and a target of 280 give
    // a factor of 280 / 350 = 0.8.
    ToArray(commonWeights_) *=
        static_cast<float>(typicalDistance) / static_cast<float>(GetQuantile(distances, 0.5F) + 1);
    // The first packing served only to measure, and its bytes lack the new factor.
    pack();
}

// The distance passed in is the bound to beat. If no pattern is strictly nearer, both outputs keep
// their values, so calls for several graphemes can be chained to find the nearest of all.
void CUniversalLearner::FindNearest(size_t grapheme, size_t sample, int& pattern, int& distance) const
{
    for (int next = firstPatterns_[grapheme]; next < firstPatterns_[grapheme + 1]; ++next) {
        if (const int found = PatternDistance(packed_[next].data(), features_[sample], distance); found < distance) {
            pattern = next;
            distance = found;
        }
    }
}

void CUniversalLearner::MeasureStandings(bool withRivals)
{
    ParallelFor(
        samples_.Graphemes().size(), 16,
        [&](size_t grapheme) {
            for (size_t sample = samples_.First(grapheme); sample < samples_.End(grapheme); ++sample) {
                // Clears what the last round left. Each sample belongs to one grapheme, so no two
                // threads write the same standing.
                CSampleStanding& standing = standings_[sample] = { .ownDistance = INT32_MAX };
                FindNearest(grapheme, sample, standing.ownPattern, standing.ownDistance);
                if (withRivals)
                    for (const size_t rival : statistics_.RivalsOf(grapheme))
                        FindNearest(rival, sample, standing.rivalPattern, standing.rivalDistance);
            }
        });
}

// Visits a rival grapheme at most once, with the distance of its nearest pattern, and only if that
// is strictly below the bound.
void CUniversalLearner::ForEachNearRival(size_t grapheme, size_t sample, int bound,
                                         const std::function<void(size_t, int)>& visit) const
{
    for (const size_t rival : statistics_.RivalsOf(grapheme)) {
        int pattern = 0;
        int distance = bound;
        FindNearest(rival, sample, pattern, distance);
        if (distance < bound)
            visit(rival, distance);
    }
}

void CUniversalLearner::LearnFromRiskySamples(int round, float rate)
{
    std::vector<size_t> risky;
    for (size_t sample = 0; sample < standings_.size(); ++sample)
        if (standings_[sample].GetRisk() > LeastRisk)
            risky.push_back(sample);
    // Samples of a grapheme lie together, so unshuffled they would pull the patterns in long
    // one-sided runs. The round is the seed, which keeps the order repeatable.
    CRandom(round).Shuffle(risky);
    // One after another, since every call changes the common weights and sees the changes of those
    // before it.
    for (const size_t sample : risky)
        Learn(sample, rate);
}

void CUniversalLearner::Learn(size_t sample, float rate)
{
    const Eigen::ArrayXf values =
        Eigen::Map<const Eigen::Array<uint8_t, Eigen::Dynamic, 1>>(features_[sample].data(), std::ssize(columns_))
            .cast<float>();
    // The two patterns were chosen when the round began, but their costs are computed from their
    // present values.
    CPattern& own = patterns_[standings_[sample].ownPattern];
    CPattern& rival = patterns_[standings_[sample].rivalPattern];
    const auto getCosts = [&](CPattern& pattern) -> Eigen::ArrayXf {
        // The small constant keeps the mean cost above zero, by which it is divided below.
        return ToArray(commonWeights_) * ToArray(pattern.weights) * (values - ToArray(pattern.means)).square() + 1e-3F;
    };
    // Both costs must be known before the first move, which already changes the common weights.
    const Eigen::ArrayXf ownCosts = getCosts(own);
    const Eigen::ArrayXf rivalCosts = getCosts(rival);
    // A sample that is hopelessly wrong is probably a poor one.
    const float risk = ToRisk(ownCosts.sum(), rivalCosts.sum());
    // Largest, at the full rate, for a risk of one half. A risk of 0.9 gives 0.36 of it.
    const float step = rate * 4 * risk * (1 - risk);

    const auto move = [&](CPattern& pattern, const Eigen::ArrayXf& costs, float pull) {
        const Eigen::ArrayXf shares = (costs / costs.mean()).min(LargestCost);
        ToArray(pattern.means) += MeanRate * pull * (values - ToArray(pattern.means));
        // At a pull of 1, a cost of three times the mean multiplies the weight by 1 - 0.03 * 2.2 =
        // 0.934. LargestCost also keeps the factor positive.
        ToArray(pattern.weights) *= 1 - WeightRate * pull * (shares - NeutralCost);
        ToArray(commonWeights_) *= 1 - CommonWeightRate * pull * (shares - shares.mean());
    };
    move(own, ownCosts, step);
    // The negative pull drives the rival's means away from the sample and raises its weights where
    // the cost is high.
    move(rival, rivalCosts, -step);
}

CUniversalPatternHolder CUniversalLearner::MakeHolder(const CGridSet& graphemes, int candidateBound) const
{
    Vsk::CArchive records;
    for (size_t pattern = 0; pattern < clusters_.size(); ++pattern) {
        // Records keep the order of the clusters, each an id followed by one packed pattern.
        if (graphemes.Has(clusters_[pattern].id.grid)) {
            clusters_[pattern].id.Write(records);
            records.WriteBytes(packed_[pattern]);
        }
    }
    return { { samples_.ToSelection(columns_), candidateBound }, records.Bytes() };
}

} // namespace Kestrel
