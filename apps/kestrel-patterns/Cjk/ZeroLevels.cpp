#include "Cjk/ZeroLevels.h"

#include "Cjk/SampleMatrices.h"
#include "Cjk/Stores/CjkPatterns.h"
#include "Parallel.h"
#include "Patterns/Features/FeaturePatternSet.h"
#include "Platform/Vsk/Archive.h"

#include <Eigen/Cholesky>

#include <algorithm>
#include <cmath>

namespace Kestrel {
namespace {

using Eigen::MatrixXf;
using Eigen::VectorXf;

// Each zero level looks at one part of the cell, in which ideographs share their roots: the halves and the whole.
constexpr uint32_t Zones[CCjkPatterns::ZeroLevelCount] = { 0x3333, 0xCCCC, 0x00FF, 0xFF00, AllFeatureZones };
constexpr size_t MaxFeatureCount = 160;
constexpr int ClusteringRounds = 6;
// Added to each variance, as a share of it.
constexpr float Ridge = 0.1F;
constexpr int VoteThreshold = 3000;
// Each pattern is made to vote for this share of all cells.
constexpr float VotingShare = 0.08F;
constexpr size_t VotingSamples = 96;
// Each vote that a sample has makes the next worth so much less.
constexpr float VoteDiscount = 0.75F;

// The features that look at hardly anything else.
CFeatureSelection SelectFeaturesWithin(uint32_t zones)
{
    constexpr FeatureFlags Any = FeatureFlags::FromWord(~0U);
    return ~SelectFeatures({ AllFeatureZones & ~zones, Any });
}

// A pattern weighs each feature by itself, but faces differ in many features at once. One that lies far out in a
// direction, with light weights, measures little else than how far a cell has come that way from the centre.
std::vector<uint8_t> MakeDistantPattern(const VectorXf& centre, const VectorXf& direction)
{
    constexpr float LeastOffset = 1.5F;
    constexpr float LeastRoom = 8;
    std::vector<float> means;
    std::vector<float> weights;
    for (Eigen::Index i = 0; i < centre.size(); ++i) {
        const float room = std::max(LeastRoom, direction[i] > 0 ? MaxFeatureValue - centre[i] : centre[i]);
        const float weight = static_cast<float>(*std::lower_bound(FeatureWeights.begin() + 1, FeatureWeights.end() - 1,
                                                                  FullFeatureWeight * std::abs(direction[i]) / room))
                             / FullFeatureWeight;
        const float offset = direction[i] / weight;
        means.push_back(centre[i] + offset);
        weights.push_back(std::abs(offset) < LeastOffset ? 0 : weight);
    }
    return PackPattern(means, weights);
}

class CZeroLevelLearner {
public:
    CZeroLevelLearner(const CGeneralSamples& samples, const CFeatureStatistics& statistics, uint32_t zones,
                      int patternCount);

    void Fill(CZeroLevel& level, const CGridSet& graphemes, float votesPerGrapheme) const;

private:
    const CGeneralSamples& samples_;
    std::vector<int> columns_;
    CFeatureRows features_;
    std::vector<std::vector<uint8_t>> patterns_;

    bool Votes(const std::vector<uint8_t>& pattern, size_t sample) const
    {
        return PatternDistance(pattern.data(), features_[sample], VoteThreshold) < VoteThreshold;
    }
    MatrixXf MeasureCovariance() const;
    std::vector<uint8_t> FitPattern(const VectorXf& centre, const VectorXf& direction) const;
    std::vector<size_t> ChooseVoters(size_t grapheme, size_t count) const;
};

// The directions, as unit vectors, in which the points bunch.
MatrixXf FindBunches(const MatrixXf& points, int count)
{
    MatrixXf bunches(points.rows(), count);
    for (int bunch = 0; bunch < count; ++bunch)
        bunches.col(bunch) = points.col(bunch * points.cols() / count).normalized();
    MatrixXf likeness;
    for (int round = 0; round < ClusteringRounds; ++round) {
        likeness.noalias() = bunches.transpose() * points;
        for (Eigen::Index point = 0; point < points.cols(); ++point) {
            Eigen::Index nearest = 0;
            likeness.col(point).maxCoeff(&nearest);
            bunches.col(nearest) += points.col(point);
        }
        bunches.colwise().normalize();
    }
    return bunches;
}

// The bunches are sought where all faces and prints of one grapheme scatter alike in every direction.
CZeroLevelLearner::CZeroLevelLearner(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                     uint32_t zones, int patternCount)
    : samples_(samples),
      columns_(statistics.ChooseColumns(samples.ToColumns(SelectFeaturesWithin(zones)), MaxFeatureCount)),
      features_(samples.Features().SelectColumns(columns_)),
      patterns_(patternCount)
{
    const CFeatureRows means = statistics.Means().SelectColumns(columns_);
    const MatrixXf points = ToMatrix(means, 0, means.GetCount());
    const VectorXf middle = points.rowwise().mean();
    const Eigen::LLT<MatrixXf> scatter(MeasureCovariance());
    const MatrixXf whitened = scatter.matrixL().solve(points.colwise() - middle);
    const MatrixXf bunches = FindBunches(whitened, patternCount);
    const MatrixXf directions = scatter.matrixU().solve(bunches);
    const MatrixXf centres = scatter.matrixL() * bunches * (whitened.colwise().norm().mean() / 2);
    ParallelFor(patterns_.size(), 4,
                [&](size_t i) { patterns_[i] = FitPattern(middle + centres.col(i), directions.col(i)); });
}

MatrixXf CZeroLevelLearner::MeasureCovariance() const
{
    constexpr size_t PooledGraphemes = 600;
    MatrixXf covariance = MatrixXf::Zero(std::ssize(columns_), std::ssize(columns_));
    for (size_t i = 0; i < PooledGraphemes; ++i) {
        const size_t grapheme = i * samples_.Graphemes().size() / PooledGraphemes;
        MatrixXf own = ToMatrix(features_, samples_.First(grapheme), samples_.End(grapheme));
        Centre(own);
        covariance.noalias() += own * own.transpose() / PooledGraphemes;
    }
    covariance.diagonal() = (1 + Ridge) * (covariance.diagonal().array() + Ridge);
    return covariance;
}

// The further out a pattern lies, the fewer cells are within the threshold.
std::vector<uint8_t> CZeroLevelLearner::FitPattern(const VectorXf& centre, const VectorXf& direction) const
{
    constexpr size_t ProbeCount = 2000;
    constexpr int Bisections = 12;
    float near = 1;
    float far = 1000;
    std::vector<uint8_t> pattern;
    for (int round = 0; round < Bisections; ++round) {
        const float reach = std::sqrt(near * far);
        pattern = MakeDistantPattern(centre, reach * direction);
        float votes = 0;
        for (size_t probe = 0; probe < ProbeCount; ++probe)
            votes += Votes(pattern, probe * features_.GetCount() / ProbeCount);
        (votes > VotingShare * ProbeCount ? near : far) = reach;
    }
    return pattern;
}

// One by one, each the pattern that does most for the samples that still have few votes: those of the rarer styles.
std::vector<size_t> CZeroLevelLearner::ChooseVoters(size_t grapheme, size_t count) const
{
    const std::vector<size_t> picked = samples_.PickSamples(grapheme, VotingSamples);
    MatrixXf votes(picked.size(), patterns_.size());
    for (size_t pattern = 0; pattern < patterns_.size(); ++pattern)
        for (size_t i = 0; i < picked.size(); ++i)
            votes(i, pattern) = Votes(patterns_[pattern], picked[i]);

    std::vector<size_t> voters(count);
    Eigen::ArrayXf needs = Eigen::ArrayXf::Ones(votes.rows());
    for (size_t& voter : voters) {
        const VectorXf merits = votes.transpose() * needs.matrix();
        voter = std::max_element(merits.begin(), merits.end()) - merits.begin();
        needs *= 1 - (1 - VoteDiscount) * votes.col(voter).array();
        votes.col(voter).setConstant(-1);
    }
    return voters;
}

void CZeroLevelLearner::Fill(CZeroLevel& level, const CGridSet& graphemes, float votesPerGrapheme) const
{
    std::vector<std::vector<size_t>> voters(samples_.Graphemes().size());
    ParallelFor(voters.size(), 16, [&](size_t index) {
        if (const CSampleGrapheme& grapheme = samples_.Graphemes()[index]; graphemes.Has(grapheme.grid))
            voters[index] =
                ChooseVoters(index, std::lround(votesPerGrapheme * std::sqrt(std::sqrt(grapheme.frequency))));
    });
    std::vector<std::vector<CNeighbour>> lists(patterns_.size());
    for (size_t grapheme = 0; grapheme < voters.size(); ++grapheme)
        for (const size_t pattern : voters[grapheme])
            lists[pattern].emplace_back(samples_.Graphemes()[grapheme].grid, 0);

    Vsk::CArchive records;
    CPatternsNeighbours base(level.Name());
    for (size_t pattern = 0; pattern < patterns_.size(); ++pattern) {
        const CPatId id(UnknownGrid, static_cast<int>(pattern));
        id.Write(records);
        records.WriteBytes(patterns_[pattern]);
        base.AddEntry(id, lists[pattern]);
    }
    level.SetPatterns({ { samples_.ToSelection(columns_) }, records.Bytes() }, std::move(base), VoteThreshold);
}

} // namespace

CZeroLevelArray LearnZeroLevels(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                const CGridSet& graphemes, const CZeroLevelSize& size)
{
    CZeroLevelArray levels(CCjkPatterns::ZeroLevelCount, "");
    for (size_t i = 0; i < levels.size(); ++i) {
        CZeroLevelLearner(samples, statistics, Zones[i], size.patternCount)
            .Fill(levels[i], graphemes, size.votesPerGrapheme);
        levels[i].SetCandidateLimit(size.candidateLimit);
    }
    return levels;
}

} // namespace Kestrel
