#include "Training/FeatureModel.h"

#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Stores/Vectorized.h"

#include <cmath>

namespace Kestrel {
namespace {

constexpr float MaxMean = 31;
constexpr float TopLevel = FeatureWeights.size() - 1;
// A trifle too large, so that a cost that is a whole number is not rounded down.
constexpr float WeightUnit = 1.0001F / FullFeatureWeight;
// The logarithm of the ratio between the weights of neighbouring classes.
constexpr float LevelRatio = 0.462F;

// A first weight is this over the feature's variance in the cluster, and the variance is taken to be a little more than
// it is, since other faces will differ in ways that these do not.
constexpr float MeanFeatureCost = 1.1F;
constexpr float UnseenVariance = 1.F;

constexpr float MeanRate = 0.03F;
constexpr float LevelRate = 0.02F;
// One wild feature of a damaged sample must not tear a pattern apart.
constexpr float MaxMeanPull = 4;
constexpr float MaxLevelPull = 8;
// Lets a feature that has lost all its weight come back.
constexpr float LeastWeight = 0.04F;
constexpr CDistanceScale Scale{ 170, 26 };

int RoundPositive(float value)
{
    return static_cast<int>(value + 0.5F);
}

float Limit(float value, float low, float high)
{
    const float raised = value < low ? low : value;
    return raised > high ? high : raised;
}

} // namespace

CFeatureModel::CFeatureModel(CPaddedFeatures CSample::*features, int featureCount, const CGeometryTable& geometry,
                             const CFeaturePatternSet& known)
    : features_(features), featureCount_(featureCount), geometry_(geometry), known_(known)
{
}

CDistanceScale CFeatureModel::GetScale() const
{
    return Scale;
}

std::span<const uint8_t> CFeatureModel::View(const CSample& sample) const
{
    return std::span(sample.*features_).first(featureCount_);
}

void CFeatureModel::CPattern::Round()
{
    for (size_t i = 0; i < means.size(); ++i)
        roundedMeans[i] = static_cast<float>(RoundPositive(means[i]));
    for (size_t i = 0; i < means.size(); ++i)
        roundedWeights[i] = FeatureWeights[RoundPositive(levels[i])] * WeightUnit;
}

void CFeatureModel::AddPattern(CCompactPatId id, std::span<const CSample* const> cluster)
{
    CPattern pattern{ id };
    for (int i = 0; i < featureCount_; ++i) {
        float sum = 0;
        float squares = 0;
        for (const CSample* sample : cluster) {
            const float value = (sample->*features_)[i];
            sum += value;
            squares += value * value;
        }
        const float mean = sum / cluster.size();
        const float variance = squares / cluster.size() - mean * mean + UnseenVariance;
        pattern.means[i] = mean;
        pattern.levels[i] = Limit(TopLevel + std::log(MeanFeatureCost / variance) / LevelRatio, 0, TopLevel);
    }
    pattern.Round();
    patterns_.push_back(pattern);
}

int CFeatureModel::AddKnownPatterns(GridId grid)
{
    for (const CFeaturePattern& known : known_.PatternsOf(grid)) {
        CPattern& pattern = patterns_.emplace_back(CPattern{ known.id });
        std::ranges::transform(known.features, pattern.means.begin(), &CPatternFeature::Mean);
        std::ranges::transform(known.features, pattern.levels.begin(), &CPatternFeature::WeightClass);
        pattern.Round();
    }
    return static_cast<int>(known_.PatternsOf(grid).size());
}

KESTREL_VECTORIZED int CFeatureModel::Measure(const CPattern& pattern, const CPaddedFeatures& features)
{
    int distance = 0;
    for (size_t i = 0; i < features.size(); ++i) {
        const float difference = features[i] - pattern.roundedMeans[i];
        distance += static_cast<int>(difference * difference * pattern.roundedWeights[i]);
    }
    return distance;
}

KESTREL_VECTORIZED void CFeatureModel::Move(CPattern& pattern, const CPaddedFeatures& features, float step)
{
    // A copy cannot overlap the pattern, so the compiler may use vector instructions.
    const CPaddedFeatures values = features;
    const float meanStep = step * MeanRate;
    const float levelStep = step * LevelRate;
    for (size_t i = 0; i < values.size(); ++i) {
        const float difference = values[i] - pattern.means[i];
        const float cost = difference * difference * (pattern.roundedWeights[i] + LeastWeight);
        pattern.means[i] =
            Limit(pattern.means[i] + meanStep * Limit(difference, -MaxMeanPull, MaxMeanPull), 0, MaxMean);
        pattern.levels[i] = Limit(pattern.levels[i] - levelStep * Limit(cost, 0, MaxLevelPull), 0, TopLevel);
    }
}

int CFeatureModel::GetDistance(int pattern, const CSample& sample) const
{
    return Measure(patterns_[pattern], sample.*features_);
}

int CFeatureModel::GetGeometryPenalty(GridId grid, const CSample& sample) const
{
    return GetOmnifontGeometryPenalty(grid, sample.normalizedGeometry, geometry_[grid]);
}

void CFeatureModel::Attract(int pattern, const CSample& sample, float step)
{
    Move(patterns_[pattern], sample.*features_, step);
    patterns_[pattern].Round();
}

void CFeatureModel::Publish()
{
    std::vector<CFeaturePattern> rounded;
    for (const CPattern& pattern : patterns_) {
        rounded.push_back({ pattern.id });
        for (int i = 0; i < featureCount_; ++i)
            rounded.back().features[i] = { RoundPositive(pattern.means[i]), RoundPositive(pattern.levels[i]) };
    }
    published_ = CFeaturePatternSet(std::move(rounded));
}

std::vector<CCompactPatId> CFeatureModel::FindNearest(const CSample& sample) const
{
    std::vector<CCompactPatId> ids;
    for (const CPatternMatch& match : published_.FindNearestPatterns(View(sample), OmnifontDistanceLimit))
        ids.push_back(match.id);
    return ids;
}

} // namespace Kestrel
