#include "General/FeatureStatistics.h"

#include "Parallel.h"
#include "Patterns/Features/FeaturePatternSet.h"
#include "Patterns/General/UniversalPatterns.h"

#include <Eigen/Core>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Kestrel {
namespace {

constexpr int RivalCount = 40;
// Rounding alone spreads a feature about this much.
constexpr float LeastVariance = 0.25F;
// Rivals are sought in two steps, the first with a fraction of the features.
constexpr int RoughRivalCount = 400;
constexpr size_t RoughFeatureCount = 64;
constexpr size_t ComparedPairCount = 4000;

float Dot(const std::vector<float>& first, const std::vector<float>& second)
{
    using CVector = Eigen::Map<const Eigen::VectorXf>;
    return CVector(first.data(), std::ssize(first)).dot(CVector(second.data(), std::ssize(second)));
}

// The plain distances between the means of clusters, in some of the columns.
class CMeanDistances {
public:
    CMeanDistances(const CFeatureRows& means, std::span<const float> variances, std::span<const int> columns)
        : means_(means.SelectColumns(columns)), patterns_(means_)
    {
        for (size_t row = 0; row < means_.GetCount(); ++row)
            for (size_t i = 0; i < columns.size(); ++i)
                patterns_[row][i] = CPatternFeature(means_[row][i], ToWeightClass(1 / variances[columns[i]])).ToByte();
    }

    int operator()(size_t first, size_t second, int bound = INT32_MAX) const
    {
        return PatternDistance(patterns_[second].data(), means_[first], bound);
    }

private:
    CFeatureRows means_;
    CFeatureRows patterns_;
};

} // namespace

CMoments MeasureMoments(const CFeatureRows& features, std::span<const size_t> samples)
{
    std::vector<int> sums(features.Width());
    std::vector<int> squares(features.Width());
    for (const size_t sample : samples) {
        const std::span<const uint8_t> values = features[sample];
        for (size_t i = 0; i < values.size(); ++i) {
            sums[i] += values[i];
            squares[i] += values[i] * values[i];
        }
    }
    CMoments moments;
    const auto count = static_cast<float>(samples.size());
    for (size_t i = 0; i < sums.size(); ++i) {
        const float mean = moments.means.emplace_back(sums[i] / count);
        moments.variances.push_back(squares[i] / count - mean * mean + LeastVariance);
    }
    return moments;
}

int ToWeightClass(float weight)
{
    const float scaled = weight * FullFeatureWeight;
    if (scaled < 0.4F * FeatureWeights[1])
        return 0;
    int weightClass = 1;
    while (weightClass + 1 < std::ssize(FeatureWeights)
           && scaled * scaled > static_cast<float>(FeatureWeights[weightClass] * FeatureWeights[weightClass + 1]))
        ++weightClass;
    return weightClass;
}

std::vector<uint8_t> RoundFeatures(std::span<const float> means)
{
    std::vector<uint8_t> features(means.size());
    std::ranges::transform(means, features.begin(),
                           [](float mean) { return static_cast<uint8_t>(std::clamp(mean, 0.F, 31.F) + 0.5F); });
    return features;
}

std::vector<uint8_t> PackPattern(std::span<const float> means, std::span<const float> weights)
{
    std::vector<uint8_t> bytes = RoundFeatures(means);
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = CPatternFeature(bytes[i], ToWeightClass(weights[i])).ToByte();
    return bytes;
}

CFeatureStatistics::CFeatureStatistics(const CGeneralSamples& samples, std::span<const CCluster> clusters)
    : means_(clusters.size(), samples.Features().Width()), variances_(means_.Width()), differences_(means_.Width())
{
    for (size_t cluster = 0; cluster < clusters.size(); ++cluster) {
        const CMoments moments = MeasureMoments(samples.Features(), clusters[cluster].samples);
        std::ranges::copy(RoundFeatures(moments.means), means_[cluster].begin());
        for (size_t i = 0; i < variances_.size(); ++i)
            variances_[i] += moments.variances[i] / static_cast<float>(clusters.size());
    }
    FindRivals(samples, clusters);

    // Whole graphemes are compared here, since two clusters differ also by their faces.
    const auto getMeans = [&](size_t grapheme) {
        std::vector<size_t> members(samples.Graphemes()[grapheme].sampleCount);
        std::iota(members.begin(), members.end(), samples.First(grapheme));
        return MeasureMoments(samples.Features(), members).means;
    };
    for (size_t pair = 0; pair < ComparedPairCount; ++pair) {
        const size_t grapheme = pair * rivals_.size() / ComparedPairCount;
        if (rivals_[grapheme].empty())
            continue;
        const std::vector<float> own = getMeans(grapheme);
        const std::vector<float> rival =
            getMeans(rivals_[grapheme][pair % std::min<size_t>(rivals_[grapheme].size(), 3)]);
        for (size_t i = 0; i < own.size(); ++i)
            differences_[i].push_back((own[i] - rival[i]) / std::sqrt(variances_[i]));
    }
}

void CFeatureStatistics::FindRivals(const CGeneralSamples& samples, std::span<const CCluster> clusters)
{
    std::vector<int> all(means_.Width());
    std::iota(all.begin(), all.end(), 0);
    std::vector<int> few(RoughFeatureCount);
    for (size_t i = 0; i < few.size(); ++i)
        few[i] = all[i * all.size() / few.size()];
    const CMeanDistances rough(means_, variances_, few);
    const CMeanDistances exact(means_, variances_, all);

    std::vector<std::vector<std::pair<int, size_t>>> near(clusters.size());
    ParallelFor(clusters.size(), 16, [&](size_t own) {
        std::vector<std::pair<int, size_t>> others;
        for (size_t other = 0; other < clusters.size(); ++other)
            if (samples.AreRivals(clusters[own].grapheme, clusters[other].grapheme))
                others.emplace_back(rough(own, other), other);
        const size_t count = std::min<size_t>(others.size(), RoughRivalCount);
        std::ranges::nth_element(others, others.begin() + count);
        for (const auto& [distance, other] : std::span(others).first(count))
            near[own].emplace_back(exact(own, other), clusters[other].grapheme);
        std::ranges::sort(near[own]);
    });

    // The clusters of a grapheme take turns to name a rival.
    rivals_.resize(samples.Graphemes().size());
    for (size_t rank = 0; rank < RoughRivalCount; ++rank) {
        for (size_t cluster = 0; cluster < clusters.size(); ++cluster) {
            std::vector<size_t>& rivals = rivals_[clusters[cluster].grapheme];
            if (rivals.size() < RivalCount && rank < near[cluster].size()
                && std::ranges::count(rivals, near[cluster][rank].second) == 0)
                rivals.push_back(near[cluster][rank].second);
        }
    }
}

std::vector<int> CFeatureStatistics::ChooseColumns(std::vector<int> columns, size_t count) const
{
    // The share of its merit that a column loses to a chosen one that says exactly the same.
    constexpr float Redundancy = 0.5F;
    std::vector<float> powers;
    for (const std::vector<float>& differences : differences_)
        powers.push_back(Dot(differences, differences) + 1);

    std::vector<float> merits = powers;
    std::vector<int> chosen;
    while (chosen.size() < count && !columns.empty()) {
        const int best =
            chosen.emplace_back(*std::ranges::max_element(columns, {}, [&](int column) { return merits[column]; }));
        std::erase(columns, best);
        for (const int column : columns) {
            const float product = Dot(differences_[best], differences_[column]);
            const float shared = product * product / (powers[best] * powers[column]);
            merits[column] *= 1 - Redundancy * shared * shared;
        }
    }
    std::ranges::sort(chosen);
    return chosen;
}

} // namespace Kestrel
