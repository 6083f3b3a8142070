/*
 * Learns rules that decide between two graphemes which the first reading confuses.
 * LearnSecondLevel ranks the pairs by risk, has CRuleLearner fit a linear rule to each in
 * parallel, then goes through them from the riskiest down, puts rules on roots in place of some
 * and gives each a distance entry. In a learned rule a positive sum speaks for the first grapheme,
 * so the order within a pair must stay the same from FindConfusedPairs to the insertion.
 */
#include "Cjk/PairRules.h"

#include "Cjk/SampleMatrices.h"
#include "Graphemes/Cjk/Radicals.h"
#include "Parallel.h"
#include "Patterns/DFeatures/RootCut.h"
#include "Patterns/Features/CharacterFeatures.h"

#include <Eigen/Cholesky>

#include <algorithm>
#include <cmath>
#include <map>

namespace Kestrel {
namespace {

using Eigen::MatrixXf;
using Eigen::VectorXf;
using CPair = std::pair<size_t, size_t>;

// The share of the covariance that is taken from the pair's own samples; the rest is that of all graphemes.
constexpr float OwnCovarianceShare = 0.8F;
// Added to the diagonal, it keeps the pooled covariance positive definite, as the Cholesky
// solution needs, even for features that hardly vary.
constexpr float Ridge = 0.7F;
constexpr int SolverSteps = 8;
// The value of a rule for the mean sample of either grapheme.
constexpr float TypicalMargin = 600;
// What a rule adds for a grapheme that is e times as frequent as the other...
constexpr float FrequencyMargin = 50;
// ...and for one whose root is surely there.
constexpr float RootMargin = 600;
// Reading a root costs as much as reading the cell, so only the most confused pairs have it done.
constexpr size_t RootRuleShare = 30;

std::vector<CPair> FindConfusedPairs(const CGeneralSamples& samples, const CUniversalLearner& learner, size_t count)
{
    // Keyed with the smaller index first, so that both directions of a confusion add up in one
    // entry. Risk is weighted by frequency over sample count: at frequency 6 and 12 samples, each
    // sample counts by half.
    std::map<CPair, float> risks;
    for (size_t grapheme = 0; grapheme < samples.Graphemes().size(); ++grapheme) {
        const CSampleGrapheme& own = samples.Graphemes()[grapheme];
        for (size_t sample = samples.First(grapheme); sample < samples.End(grapheme); ++sample)
            if (const CSampleStanding& standing = learner.Standings()[sample]; standing.rivalPattern >= 0)
                risks[std::minmax({ grapheme, learner.GetGraphemeOf(standing.rivalPattern) })] +=
                    standing.GetRisk() * own.frequency / static_cast<float>(own.sampleCount);
    }
    std::vector<CPair> pairs;
    for (const auto& [pair, risk] : risks)
        pairs.push_back(pair);
    std::ranges::stable_sort(pairs, std::greater(), [&](const CPair& pair) { return risks.at(pair); });
    pairs.resize(std::min(pairs.size(), count));
    return pairs;
}

MatrixXf GetSamples(const CGeneralSamples& samples, size_t grapheme)
{
    return ToMatrix(samples.Features(), samples.First(grapheme), samples.End(grapheme));
}

// Learn only reads the members, so one learner serves all threads. It keeps a reference to the
// samples, which must outlive it.
class CRuleLearner {
public:
    explicit CRuleLearner(const CGeneralSamples& samples);

    CCommonDifPattern Learn(const CPair& pair) const;

private:
    const CGeneralSamples& samples_;
    MatrixXf covariance_;
    MatrixXf inverse_;

    VectorXf FindDirection(const MatrixXf& first, const MatrixXf& second, const VectorXf& difference) const;
};

CRuleLearner::CRuleLearner(const CGeneralSamples& samples) : samples_(samples)
{
    constexpr size_t PooledGraphemes = 600;
    const auto width = static_cast<Eigen::Index>(samples.Features().Width());
    covariance_ = Ridge * MatrixXf::Identity(width, width);
    for (size_t i = 0; i < PooledGraphemes; ++i) {
        // Picks graphemes at even distances: of 3000 every fifth, while of 300 each is taken
        // twice.
        MatrixXf own = GetSamples(samples, i * samples.Graphemes().size() / PooledGraphemes);
        Centre(own);
        covariance_.noalias() += (1 - OwnCovarianceShare) / PooledGraphemes * own * own.transpose();
    }
    inverse_ = covariance_.llt().solve(MatrixXf::Identity(width, width));
}

// Fisher's discriminant, by conjugate gradients that start from the one for the common covariance.
VectorXf CRuleLearner::FindDirection(const MatrixXf& first, const MatrixXf& second, const VectorXf& difference) const
{
    // Solves covariance * direction = difference for the pair's blended covariance. From zero, the
    // residual is the whole difference, and the first step points along the solution for the
    // common covariance. After that inverse_ serves as the preconditioner.
    VectorXf direction = VectorXf::Zero(difference.size());
    VectorXf residual = difference;
    VectorXf step = inverse_ * residual;
    float size = residual.dot(step);
    for (int i = 0; i < SolverSteps && size > 0; ++i) {
        // The brackets make each product one of a matrix and a vector, so the pair's own
        // covariance, width by width, is never built.
        const VectorXf image =
            covariance_ * step
            + OwnCovarianceShare / 2 * (first * (first.transpose() * step) + second * (second.transpose() * step));
        const float length = size / step.dot(image);
        direction += length * step;
        residual -= length * image;
        const VectorXf next = inverse_ * residual;
        const float previousSize = std::exchange(size, residual.dot(next));
        step = next + size / previousSize * step;
    }
    return direction;
}

CCommonDifPattern CRuleLearner::Learn(const CPair& pair) const
{
    MatrixXf first = GetSamples(samples_, pair.first);
    MatrixXf second = GetSamples(samples_, pair.second);
    const VectorXf firstMean = Centre(first);
    const VectorXf secondMean = Centre(second);
    const VectorXf middle = (firstMean + secondMean) / 2;
    const VectorXf direction = FindDirection(first, second, firstMean - secondMean);

    // The tighter of two limits holds: the largest weight must fit int8_t, and the sums half of
    // int16_t, which leaves room in the bias for the frequency term. With a largest component of
    // 0.5 and a projection of 100 the limits are 254 and 163.8, so the largest weight becomes 82.
    const float gain =
        std::min(INT8_MAX / direction.cwiseAbs().maxCoeff(),
                 INT16_MAX / 2 / std::max(std::abs(direction.dot(middle)), direction.dot(firstMean - middle)));
    // What follows uses the rounded weights, so that bias and scale fit what is stored.
    const VectorXf weights = (gain * direction).array().round();
    const float unit = weights.dot(firstMean - middle) / TypicalMargin; // of the sum, for one of the value
    const float odds =
        std::log(samples_.Graphemes()[pair.first].frequency / samples_.Graphemes()[pair.second].frequency);

    // The bias puts zero halfway between the means, then moves it in favour of the more frequent
    // grapheme. If the first mean lies 12000 above the middle, unit is 20 and scale 2000, and a
    // first grapheme e times as frequent gains 50 * 20 = 1000 in the sum.
    CCommonDifPattern rule{ .state = CDiffPattern::State::Trained,
                            .bias = static_cast<int16_t>(FrequencyMargin * odds * unit - weights.dot(middle)),
                            .scale = static_cast<int16_t>(std::clamp<float>(100 * unit, 1, INT16_MAX)) };
    for (const float weight : weights)
        rule.imageWeights.push_back(static_cast<int8_t>(weight));
    return rule;
}

// The weight that makes a term of this size worth the margin.
int16_t ToWeight(const CCommonDifPattern& rule, float margin, int size)
{
    // A margin of 600, a scale of 2000 and a size of 50 give 240, since 240 * 50 = 12000 is 600
    // units of 20.
    return static_cast<int16_t>(margin * rule.scale / static_cast<float>(100 * size));
}

// The distances of two levels cannot be compared, but their percents can.
CWeightDifFeature MakeDistanceEntry(const CCommonDifPattern& rule, float margin, bool isFirstSimple,
                                    bool isSecondSimple)
{
    constexpr int Size = CWeightDifFeature::MaxValue / CWeightDifFeature::Unit;
    if (isFirstSimple != isSecondSimple)
        return { WeightSource::Variant, WeightDifKind::PercentCurve, ToWeight(rule, margin, Size) };
    return { isFirstSimple ? WeightSource::SimpleScript : WeightSource::Cjk, WeightDifKind::DistanceByBetter,
             ToWeight(rule, -margin, Size) };
}

std::optional<GridId> FindRoot(const CGridSet& roots, GridId ideograph)
{
    const auto root =
        std::find_if(roots.begin(), roots.end(), [&](GridId form) { return IsFormOfRadical(form, ideograph); });
    return root != roots.end() ? std::optional(*root) : std::nullopt;
}

// Nothing unless the two have different roots. The rule then looks at nothing else, since those tell them apart.
std::optional<CCommonDifPattern> MakeRootRule(const CGridSet& roots, const CPatIdPair& pair)
{
    const std::optional<GridId> first = FindRoot(roots, pair.first.grid);
    const std::optional<GridId> second = FindRoot(roots, pair.second.grid);
    if (!first || !second || first == second)
        return std::nullopt;
    // A scale of 100 makes the unit 1. ToWeight reads it, so it must be set before the weights.
    CCommonDifPattern rule{ .state = CDiffPattern::State::Trained,
                            .scale = 100,
                            .dFeatures = { MakeRootFeature(*first), MakeRootFeature(*second) } };
    // The weights are equal and opposite, so equal values of the two features, such as both
    // defaults, cancel out.
    rule.dFeatures[0].weight = ToWeight(rule, -RootMargin, MaxFeatureValue);
    rule.dFeatures[1].weight = ToWeight(rule, RootMargin, MaxFeatureValue);
    return rule;
}

// European readings get none: their order is the business of their own recognizers.
CCompoundDefaultComparator MakeDefaultPatterns()
{
    using enum WeightSource;
    using enum RecognitionSystem;
    const auto byDistance = [](WeightSource source, int16_t weight) {
        return CWeightDifFeature{ source, WeightDifKind::DistanceByBetter, static_cast<int16_t>(-weight) };
    };
    constexpr int16_t FontWeight = 20;
    constexpr int16_t RasterWeight = 40;
    CCompoundDefaultComparator patterns;
    patterns.Set({ TypographicCjk, TypographicCjk },
                 { .entries = { byDistance(Cjk, 100), byDistance(CjkFont, FontWeight),
                                byDistance(GeneralRaster, RasterWeight) } });
    for (const RecognitionSystem simple : { SimpleCjk, EuroInCjk })
        patterns.Set({ simple, simple }, { .entries = { byDistance(SimpleScript, 100), byDistance(CjkFont, FontWeight),
                                                        byDistance(SimpleScriptRaster, RasterWeight) } });
    patterns.Set({ CjkSystem, CjkSystem },
                 { .entries = { { Variant, WeightDifKind::PercentCurve, 100 }, byDistance(CjkFont, 2 * FontWeight) } });
    return patterns;
}

} // namespace

CDFeature MakeRootFeature(GridId root)
{
    constexpr int RightSide = 2;
    // The sides share the parameter with the grid. At two bits a side, side 2 starts four bits
    // above RootSidesShift, and the grid must stay below that shift.
    constexpr uint32_t Sides = static_cast<uint32_t>(RootSide::AtStrokeEnds)
                               << (CDFeature::RootSidesShift + 2 * RightSide);
    // The window is the left three eighths of the frame over its full height. The default is half
    // the maximum, which favours neither root.
    return { .window = { 0, 0, CDFeature::FrameSize * 3 / 8, CDFeature::FrameSize },
             .kind = DFeatureKind::CjkRoot,
             .parameter = root | Sides,
             .defaultValue = MaxFeatureValue / 2 };
}

CSecondLevelData LearnSecondLevel(const CGeneralSamples& samples, const CUniversalLearner& learner,
                                  const CSecondLevelDesign& design)
{
    const std::vector<CPair> pairs = FindConfusedPairs(samples, learner, design.ruleCount);
    const CRuleLearner ruleLearner(samples);
    // Sized beforehand, so that each task writes only its own element and the order of risk is
    // kept.
    std::vector<CCommonDifPattern> rules(pairs.size());
    ParallelFor(pairs.size(), 4, [&](size_t i) { rules[i] = ruleLearner.Learn(pairs[i]); });

    CSecondLevelData data{ .defaultPatterns = MakeDefaultPatterns() };
    size_t rootRuleCount = 0;
    for (size_t i = 0; i < pairs.size(); ++i) {
        const CPatIdPair pair{ CPatId(samples.Graphemes()[pairs[i].first].grid),
                               CPatId(samples.Graphemes()[pairs[i].second].grid) };
        CCommonDifPattern& rule = rules[i];
        rule.selector = design.selector;
        // For 3000 rules, 100 may be root rules. Only those made are counted, so a pair without
        // two different roots leaves its turn to the next by risk.
        if (rootRuleCount < design.ruleCount / RootRuleShare) {
            if (const std::optional<CCommonDifPattern> rootRule = MakeRootRule(design.roots, pair)) {
                rule = *rootRule;
                ++rootRuleCount;
            }
        }
        // Must come after the choice of the rule, since the weight is reckoned from its scale.
        rule.entries = { MakeDistanceEntry(rule, design.distanceMargin, design.simple.Has(pair.first.grid),
                                           design.simple.Has(pair.second.grid)) };
        data.pairPatterns.Insert(pair, std::move(rule));
    }
    return data;
}

} // namespace Kestrel
