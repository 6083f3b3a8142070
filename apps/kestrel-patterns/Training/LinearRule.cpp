/*
 * Fits a logistic regression by Newton steps, widens it greedily with columns from a fixed stock
 * of D-features, and scales the result to the small integers of a pattern. The order of the stock
 * ties everything together: CRuleInputs stores its values in that order, CRegression returns
 * indices into it, and termSources_ keeps those indices for building and checking the pattern.
 * Each added term is followed by a short refit, since the older weights have to make room for it.
 */
#include "Training/LinearRule.h"

#include <Eigen/Dense>

namespace Kestrel {
namespace {

using Eigen::MatrixXf;
using Eigen::VectorXf;

// The columns of the regression; those of the chosen D-features follow.
enum Column { Bias, OmnifontStep, RasterStep, FirstFeature, FirstTerm = FirstFeature + CCharacterFeatures::Count };

// Keeps the weights small, so that a rule holds for faces that it has not seen.
constexpr float Stiffness = 100;
// A D-feature must improve the log-likelihood by about half of this.
constexpr float LeastTermGain = 16;
constexpr int FirstIterations = 6;
// Fewer than at first, because the fit goes on from weights that were already settled without the
// new term.
constexpr int IterationsPerTerm = 2;
constexpr float MaxDivisor = 2000;

// Windows of one size that cover the frame, each overlapping half of the next.
void ForEachWindow(int width, int height, const auto& visit)
{
    // The step is half the window, so a side below 2 would never advance. A window as large as the
    // frame has one position, and one of half its size has three if the frame's side is divisible
    // by 4.
    for (int top = 0; top + height <= CDFeature::FrameSize; top += height / 2)
        for (int left = 0; left + width <= CDFeature::FrameSize; left += width / 2)
            visit(CRect(left, top, left + width, top + height));
}

std::vector<CDFeature> MakeStock()
{
    using enum DFeatureKind;
    constexpr int Whole = CDFeature::FrameSize;
    constexpr int Half = Whole / 2;
    // Even by construction, so that half of it is a whole step: a frame of 32 would give 10, moved
    // by 5.
    constexpr int Third = Whole / 6 * 2;

    std::vector<CDFeature> stock;
    const auto add = [&](const CRect& window, std::initializer_list<DFeatureKind> kinds, uint32_t parameterCount) {
        for (const DFeatureKind kind : kinds)
            for (uint32_t parameter = 0; parameter < parameterCount; ++parameter)
                stock.push_back({ .window = window, .kind = kind, .parameter = parameter });
    };
    // Gives 27 candidates per window: 1, then 3 kinds times 2 parameters, then 5 kinds times 4.
    const auto addAll = [&](const CRect& window) {
        add(window, { Density }, 1);
        add(window, { EmptyBand, LongestRun, CentreOfMass }, 2);
        add(window, { Concavity, Convexity, Slope, MaxStep, WhiteBay }, 4);
    };
    for (const auto& [width, height] : { std::pair(Whole, Whole), { Whole, Half }, { Half, Whole }, { Half, Half } })
        ForEachWindow(width, height, addAll);
    ForEachWindow(Third, Third, [&](const CRect& window) {
        add(window, { Density }, 1);
        add(window, { EmptyBand, LongestRun }, 2);
    });
    add({ 0, 0, Whole, Whole }, { Holes, Skew }, 1);
    return stock;
}

// Built once, on the first call, even if several threads arrive together. Indices into it are kept
// elsewhere, so its order must not change while it is in use.
const std::vector<CDFeature>& GetStock()
{
    static const std::vector<CDFeature> stock = MakeStock();
    return stock;
}

// Holds one row per example. The columns of inputs_, inputMeans_ and weights_ run in parallel and
// grow together, one for each added term; stock_ holds the candidates.
class CRegression {
public:
    explicit CRegression(std::span<const CRuleExample> examples);

    void Fit(int iterations);
    // Adds the D-feature that promises the greatest gain, if any promises enough.
    std::optional<size_t> AddBestTerm();
    // For the columns as they were before they were centred.
    VectorXf GetWeights() const;

private:
    MatrixXf inputs_;
    MatrixXf stock_;
    VectorXf inputMeans_;
    VectorXf stockMeans_;
    VectorXf targets_;
    VectorXf weights_;
    // As of the last Linearize.
    VectorXf errors_;
    VectorXf variances_;
    // The Cholesky factor of the restrained curvature, which serves both the Newton step and the
    // search for a new term.
    Eigen::LLT<MatrixXf> curvature_;

    void Linearize();
};

// The means divide by the number of rows, so there must be at least one example.
CRegression::CRegression(std::span<const CRuleExample> examples)
    : inputs_(examples.size(), int{ FirstTerm }),
      stock_(examples.size(), GetStock().size()),
      targets_(examples.size()),
      weights_(VectorXf::Zero(FirstTerm))
{
    using CBytes = Eigen::Map<const Eigen::RowVectorX<uint8_t>>;
    for (int row = 0; const CRuleExample& example : examples) {
        const auto& [features, dFeatures] = *example.inputs;
        // The 0 only holds the place of the bias, and makes its mean 0, so that GetWeights does
        // not count the bias against itself.
        inputs_.row(row) << 0, example.omnifontStep, example.rasterStep,
            CBytes(features.data(), features.size()).cast<float>();
        stock_.row(row) = CBytes(dFeatures.data(), std::ssize(dFeatures)).cast<float>();
        targets_[row++] = example.isPositive;
    }
    inputMeans_ = inputs_.colwise().mean();
    stockMeans_ = stock_.colwise().mean();
    inputs_.rowwise() -= inputMeans_.transpose();
    stock_.rowwise() -= stockMeans_.transpose();
    // Must follow the centring, which would turn a column of ones into zeros.
    inputs_.col(Bias).setOnes();
}

void CRegression::Linearize()
{
    const Eigen::ArrayXf chances = (1 + (-(inputs_ * weights_).array()).exp()).inverse();
    errors_ = targets_.array() - chances;
    // The floor keeps examples that are already decided from dropping out of the curvature: a
    // chance of 0.9999 would give 0.0001 and counts as 0.001.
    variances_ = (chances * (1 - chances)).max(1e-3F);
    MatrixXf curvature = inputs_.transpose() * variances_.asDiagonal() * inputs_;
    // The bias and the two steps are restrained a hundred times less than the features. These
    // additions also keep the matrix positive definite, as the Cholesky factor requires.
    curvature.diagonal().head(FirstFeature).array() += 1;
    curvature.diagonal().tail(weights_.size() - FirstFeature).array() += Stiffness;
    curvature_.compute(curvature);
}

void CRegression::Fit(int iterations)
{
    for (int i = 0; i < iterations; ++i) {
        Linearize();
        // The slope of the same penalty that Linearize adds to the diagonal; the two must agree,
        // or the steps would settle at the wrong weights.
        VectorXf restraint = Stiffness * weights_;
        restraint.head(FirstFeature) = weights_.head(FirstFeature);
        weights_ += curvature_.solve(inputs_.transpose() * errors_ - restraint);
    }
}

std::optional<size_t> CRegression::AddBestTerm()
{
    // Fit moves the weights after its last Linearize, so errors and curvature are stale here.
    Linearize();
    // What the columns that are there already explain of a candidate is no gain.
    const MatrixXf explained = curvature_.matrixL().solve((variances_.asDiagonal() * inputs_).transpose() * stock_);
    // What is left of each candidate's curvature once the present columns have explained their
    // part. Rounding could take it slightly below zero, hence the limit.
    const Eigen::ArrayXf novelty =
        (stock_.cwiseAbs2().transpose() * variances_ - explained.colwise().squaredNorm().transpose()).array().max(0);
    // Twice the gain that a quadratic approximation predicts. A slope of 60 with novelty 100 gives
    // 3600 / 200 = 18, which is enough; a slope of 50 gives 12.5, which is not.
    const Eigen::ArrayXf gains = (stock_.transpose() * errors_).array().square() / (novelty + Stiffness);
    Eigen::Index best = 0;
    if (gains.maxCoeff(&best) < LeastTermGain)
        return std::nullopt;

    const Eigen::Index column = weights_.size();
    inputs_.conservativeResize(Eigen::NoChange, column + 1);
    inputMeans_.conservativeResize(column + 1);
    weights_.conservativeResize(column + 1);
    inputs_.col(column) = stock_.col(best);
    inputMeans_[column] = stockMeans_[best];
    // With weight 0 the predictions stay as they were until the next Fit.
    weights_[column] = 0;
    // An empty column has gain 0, so the same D-feature is not chosen twice.
    stock_.col(best).setZero();
    return best;
}

VectorXf CRegression::GetWeights() const
{
    VectorXf weights = weights_;
    // Moves the centring into the bias: a weight of 0.5 on a column with mean 40 lowers it by 20.
    weights[Bias] -= weights_.dot(inputMeans_);
    return weights;
}

} // namespace

CRuleInputs::CRuleInputs(const CRecognizerImage& cell) : features(GetFeatures(cell))
{
    dFeatures.reserve(GetStock().size());
    for (const CDFeature& feature : GetStock())
        dFeatures.push_back(static_cast<uint8_t>(CalculateDFeature(feature, cell, nullptr)));
}

CLinearRule::CLinearRule(std::span<const CRuleExample> examples, int maxTerms)
{
    CRegression regression(examples);
    regression.Fit(FirstIterations);
    while (std::ssize(termSources_) < maxTerms) {
        const std::optional<size_t> term = regression.AddBestTerm();
        if (!term)
            break;
        // Terms are recorded in the order in which their columns were appended, so term i has its
        // weight at FirstTerm + i.
        termSources_.push_back(*term);
        regression.Fit(IterationsPerTerm);
    }

    // The divisor is as large as the widths of the fields allow.
    const VectorXf weights = regression.GetWeights();
    // The largest weight overall must fit in 16 bits, the largest feature weight in 8. If these
    // are 2 and 0.25, the limits are 16383 and 508, and 508 is taken. Weights that are all zero
    // give infinite limits, and MaxDivisor remains.
    const float divisor = std::floor(
        std::min({ MaxDivisor, INT16_MAX / weights.lpNorm<Eigen::Infinity>(),
                   INT8_MAX / weights.segment(FirstFeature, CCharacterFeatures::Count).lpNorm<Eigen::Infinity>() }));
    const auto scaled = [&](size_t column) { return static_cast<int16_t>(std::lround(weights[column] * divisor)); };
    pattern_ = { scaled(Bias), static_cast<int16_t>(divisor), scaled(OmnifontStep), scaled(RasterStep) };
    for (size_t i = 0; i < pattern_.featureWeights.size(); ++i)
        pattern_.featureWeights[i] = static_cast<int8_t>(scaled(FirstFeature + i));
    for (size_t i = 0; i < termSources_.size(); ++i)
        pattern_.terms.emplace_back(GetStock()[termSources_[i]]).weight = scaled(FirstTerm + i);
}

// Judges the rounded weights, not the regression, so it shows what rounding has cost. Only the
// sign matters, so the divisor plays no part; a sum of 0 counts as positive.
bool CLinearRule::IsRightAbout(const CRuleExample& example) const
{
    int sum = pattern_.bias + pattern_.omnifontStepWeight * example.omnifontStep
              + pattern_.rasterStepWeight * example.rasterStep;
    for (size_t i = 0; i < pattern_.featureWeights.size(); ++i)
        sum += pattern_.featureWeights[i] * example.inputs->features[i];
    for (size_t i = 0; i < termSources_.size(); ++i)
        sum += pattern_.terms[i].weight * example.inputs->dFeatures[termSources_[i]];
    return (sum >= 0) == example.isPositive;
}

} // namespace Kestrel
