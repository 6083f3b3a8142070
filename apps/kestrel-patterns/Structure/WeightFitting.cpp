#include "Structure/WeightFitting.h"

#include "Script/Objects/DiffFeaturesVector.h"

#include <Eigen/Dense>

namespace Kestrel {
namespace {

using Eigen::ArrayXd;
using Eigen::MatrixXd;
using Eigen::VectorXd;

// Keeps the weights small, so that a pattern holds for faces that it has not seen.
constexpr double Stiffness = 4;
constexpr int Iterations = 8;
// The stored weights are whole numbers, in these parts of the log-odds.
constexpr double WeightUnit = 1 << 16;
// A feature that varies less than this is taken for one that varies so much.
constexpr double LeastSpread = 0.02;

// The features in a matrix, each moved to a mean of 0 and scaled to a spread of 1. An undefined one counts as the mean,
// and a last column of ones stands for the bias.
struct CStandardInputs {
    MatrixXd values;
    ArrayXd means;
    ArrayXd spreads;

    explicit CStandardInputs(std::span<const CMeasuredExample> examples);
};

CStandardInputs::CStandardInputs(std::span<const CMeasuredExample> examples)
    : values(MatrixXd::Ones(examples.size(), examples.front().features.size() + 1)),
      means(values.cols() - 1),
      spreads(values.cols() - 1)
{
    for (int column = 0; column < means.size(); ++column) {
        ArrayXd raw(examples.size());
        for (int row = 0; row < raw.size(); ++row)
            raw[row] = examples[row].features[column];
        const ArrayXd isDefined = (raw != CDiffFeaturesVector::UndefinedFeature).cast<double>();
        raw *= isDefined / CStructDiffWeights::FeatureUnit;
        means[column] = raw.sum() / std::max(isDefined.sum(), 1.0);
        raw -= isDefined * means[column];
        spreads[column] = std::max(std::sqrt(raw.square().mean()), LeastSpread);
        values.col(column) = raw / spreads[column];
    }
}

VectorXd Regress(const MatrixXd& inputs, const ArrayXd& targets)
{
    VectorXd weights = VectorXd::Zero(inputs.cols());
    for (int i = 0; i < Iterations; ++i) {
        const ArrayXd chances = (1 + (-(inputs * weights).array()).exp()).inverse();
        const VectorXd variances = (chances * (1 - chances)).max(1e-3);
        MatrixXd curvature = inputs.transpose() * variances.asDiagonal() * inputs;
        curvature.diagonal().array() += Stiffness;
        weights += curvature.llt().solve(inputs.transpose() * (targets - chances).matrix() - Stiffness * weights);
    }
    return weights;
}

} // namespace

CStructDiffWeights FitWeights(std::span<const CMeasuredExample> examples)
{
    const CStandardInputs inputs(examples);
    ArrayXd targets(examples.size());
    std::ranges::transform(examples, targets.begin(), &CMeasuredExample::isFirstRight);
    const VectorXd fitted = Regress(inputs.values, targets);

    const Eigen::Index count = inputs.means.size();
    const ArrayXd weights = (fitted.head(count).array() / inputs.spreads * WeightUnit).round();
    const auto toWhole = [](double value) { return static_cast<int32_t>(std::lround(value)); };
    return { .weights = { weights.begin(), weights.end() },
             .substitutes = std::vector(inputs.means.begin(), inputs.means.end()),
             .bias = toWhole(fitted[count] * WeightUnit - (weights * inputs.means).sum()),
             .divisor = toWhole(WeightUnit * CStructDiffWeights::FeatureUnit / std::sqrt(count) / ScorePerLogOdds) };
}

} // namespace Kestrel
