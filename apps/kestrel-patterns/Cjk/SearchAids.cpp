#include "Cjk/SearchAids.h"

#include "Cjk/Stores/CjkPatterns.h"
#include "Parallel.h"
#include "Platform/Vsk/Archive.h"
#include "Training/Sample.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace Kestrel {
namespace {

// Each zero level looks at one part of the cell, in which ideographs share their roots: the halves and the whole.
constexpr uint32_t ZeroLevelZones[CCjkPatterns::ZeroLevelCount] = { 0x3333, 0xCCCC, 0x00FF, 0xFF00, AllFeatureZones };
constexpr size_t ZeroLevelFeatureCount = 48;
constexpr int ClusteringRounds = 6;
constexpr int VoteThreshold = 100;
// Each pattern is scaled to vote for this share of all cells.
constexpr float VotingShare = 0.05F;
constexpr size_t VotingSamples = 32;

// So many of a grapheme's samples, evenly spread.
std::vector<size_t> PickSamples(const CGeneralSamples& samples, size_t grapheme, size_t count)
{
    const size_t all = samples.Graphemes()[grapheme].sampleCount;
    std::vector<size_t> picked(std::min(count, all));
    for (size_t i = 0; i < picked.size(); ++i)
        picked[i] = samples.First(grapheme) + i * all / picked.size();
    return picked;
}

// The features that look at hardly anything else.
CFeatureSelection SelectFeaturesWithin(uint32_t zones)
{
    constexpr FeatureFlags Any = FeatureFlags::FromWord(~0U);
    return ~SelectFeatures({ AllFeatureZones & ~zones, Any });
}

class CZeroLevelLearner {
public:
    CZeroLevelLearner(const CGeneralSamples& samples, const CFeatureStatistics& statistics, uint32_t zones,
                      size_t patternCount);

    void Fill(CZeroLevel& level, const CGridSet& graphemes, size_t votesPerGrapheme) const;

private:
    const CGeneralSamples& samples_;
    std::vector<int> columns_;
    CFeatureRows features_;
    std::vector<float> weights_;
    std::vector<std::vector<float>> centres_;
    std::vector<std::vector<uint8_t>> patterns_;

    void Cluster(const CFeatureRows& means);
    void FitRadius(size_t pattern);
    // The patterns that vote most reliably for the grapheme, each with the least distance at which it should.
    std::vector<std::pair<size_t, int>> ChooseVoters(size_t grapheme, size_t count) const;
};

CZeroLevelLearner::CZeroLevelLearner(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                     uint32_t zones, size_t patternCount)
    : samples_(samples),
      columns_(statistics.ChooseColumns(samples.ToColumns(SelectFeaturesWithin(zones)), ZeroLevelFeatureCount)),
      features_(samples.Features().SelectColumns(columns_))
{
    for (const int column : columns_)
        weights_.push_back(1 / statistics.Variances()[column]);
    const CFeatureRows means = statistics.Means().SelectColumns(columns_);
    for (size_t pattern = 0; pattern < patternCount; ++pattern) {
        const std::span<const uint8_t> mean = means[pattern * means.GetCount() / patternCount];
        patterns_.push_back(PackPattern(centres_.emplace_back(mean.begin(), mean.end()), weights_));
    }
    for (int round = 0; round < ClusteringRounds; ++round)
        Cluster(means);
    ParallelFor(patternCount, 4, [&](size_t pattern) { FitRadius(pattern); });
}

void CZeroLevelLearner::Cluster(const CFeatureRows& means)
{
    std::vector<std::vector<size_t>> members(patterns_.size());
    for (size_t row = 0; row < means.GetCount(); ++row) {
        std::pair<int, size_t> nearest{ INT32_MAX, 0 };
        for (size_t pattern = 0; pattern < patterns_.size(); ++pattern)
            nearest =
                std::min(nearest, { PatternDistance(patterns_[pattern].data(), means[row], nearest.first), pattern });
        members[nearest.second].push_back(row);
    }
    for (size_t pattern = 0; pattern < patterns_.size(); ++pattern) {
        if (!members[pattern].empty())
            centres_[pattern] = MeasureMoments(means, members[pattern]).means;
        patterns_[pattern] = PackPattern(centres_[pattern], weights_);
    }
}

void CZeroLevelLearner::FitRadius(size_t pattern)
{
    constexpr size_t ProbeCount = 3000;
    std::vector<float> weights = weights_;
    for (int round = 0; round < 4; ++round) {
        std::vector<int> distances;
        for (size_t probe = 0; probe < ProbeCount; ++probe)
            distances.push_back(PatternDistance(patterns_[pattern].data(),
                                                features_[probe * features_.GetCount() / ProbeCount], INT32_MAX));
        const auto radius = static_cast<float>(GetQuantile(std::move(distances), VotingShare) + 1);
        for (float& weight : weights)
            weight *= VoteThreshold / radius;
        patterns_[pattern] = PackPattern(centres_[pattern], weights);
    }
}

std::vector<std::pair<size_t, int>> CZeroLevelLearner::ChooseVoters(size_t grapheme, size_t count) const
{
    // A vote that barely gets in is not one to count on, and a near miss is worth something.
    constexpr int Leeway = VoteThreshold / 4;
    const std::vector<size_t> picked = PickSamples(samples_, grapheme, VotingSamples);
    std::vector<std::tuple<int, size_t, int>> voters;
    for (size_t pattern = 0; pattern < patterns_.size(); ++pattern) {
        int misses = 0;
        int least = VoteThreshold;
        for (const size_t sample : picked) {
            const int distance = PatternDistance(patterns_[pattern].data(), features_[sample], VoteThreshold + Leeway);
            misses += std::max(distance, VoteThreshold - Leeway);
            least = std::min(least, distance);
        }
        if (least < VoteThreshold)
            voters.emplace_back(misses, pattern, least);
    }
    std::ranges::sort(voters);
    std::vector<std::pair<size_t, int>> chosen;
    for (const auto& [misses, pattern, least] : std::span(voters).first(std::min(count, voters.size())))
        chosen.emplace_back(pattern, least / 2);
    return chosen;
}

void CZeroLevelLearner::Fill(CZeroLevel& level, const CGridSet& graphemes, size_t votesPerGrapheme) const
{
    std::vector<std::vector<std::pair<size_t, int>>> voters(samples_.Graphemes().size());
    ParallelFor(voters.size(), 16, [&](size_t grapheme) {
        if (graphemes.Has(samples_.Graphemes()[grapheme].grid))
            voters[grapheme] = ChooseVoters(grapheme, votesPerGrapheme);
    });
    std::vector<std::vector<CNeighbour>> lists(patterns_.size());
    for (size_t grapheme = 0; grapheme < voters.size(); ++grapheme)
        for (const auto& [pattern, least] : voters[grapheme])
            lists[pattern].emplace_back(samples_.Graphemes()[grapheme].grid, least);

    Vsk::CArchive records;
    CPatternsNeighbours base(level.Name());
    for (size_t pattern = 0; pattern < patterns_.size(); ++pattern) {
        const CPatId id(UnknownGrid, static_cast<int>(pattern));
        id.Write(records);
        records.WriteBytes(patterns_[pattern]);
        std::ranges::sort(lists[pattern]);
        base.AddEntry(id, lists[pattern]);
    }
    level.SetPatterns({ { samples_.ToSelection(columns_) }, records.Bytes() }, std::move(base), VoteThreshold);
}

// What the samples of one grapheme say about the patterns of another.
struct CApproach {
    int count = 0;
    int distance = CNeighbour::MaxDistance;

    void Add(int sampleDistance)
    {
        ++count;
        distance = std::min(distance, sampleDistance);
    }
};
// By the other grapheme.
using CApproaches = std::map<size_t, CApproach>;

CPatternsNeighbours MakeBase(const CGeneralSamples& samples, size_t listLength,
                             const std::function<CApproaches(size_t grapheme)>& findApproaches)
{
    const std::vector<CSampleGrapheme>& graphemes = samples.Graphemes();
    std::vector<CApproaches> approaches(graphemes.size());
    ParallelFor(graphemes.size(), 16, [&](size_t grapheme) { approaches[grapheme] = findApproaches(grapheme); });

    std::vector<std::vector<std::pair<int, CNeighbour>>> visitors(graphemes.size());
    for (size_t grapheme = 0; grapheme < graphemes.size(); ++grapheme)
        for (const auto& [other, approach] : approaches[grapheme])
            visitors[other].emplace_back(-approach.count, CNeighbour(graphemes[grapheme].grid, approach.distance));

    CPatternsNeighbours base("");
    for (size_t grapheme = 0; grapheme < graphemes.size(); ++grapheme) {
        std::ranges::sort(visitors[grapheme]);
        std::vector<CNeighbour> list;
        for (const auto& [rarity, neighbour] :
             std::span(visitors[grapheme]).first(std::min(listLength, visitors[grapheme].size())))
            list.push_back(neighbour);
        std::ranges::sort(list);
        if (!list.empty())
            base.AddEntry(CPatId(graphemes[grapheme].grid), list);
    }
    return base;
}

} // namespace

CZeroLevelArray LearnZeroLevels(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                const CGridSet& graphemes, const CZeroLevelSize& size)
{
    CZeroLevelArray levels(CCjkPatterns::ZeroLevelCount, "");
    for (size_t i = 0; i < levels.size(); ++i) {
        CZeroLevelLearner(samples, statistics, ZeroLevelZones[i], size.patternCount)
            .Fill(levels[i], graphemes, size.votesPerGrapheme);
        levels[i].SetCandidateLimit(size.candidateLimit);
    }
    return levels;
}

CPatternsNeighbours LearnNeighbours(const CGeneralSamples& samples, const CUniversalLearner& learner)
{
    constexpr size_t ListLength = 12;
    return MakeBase(samples, ListLength, [&](size_t grapheme) {
        CApproaches approaches;
        for (size_t sample = samples.First(grapheme); sample < samples.End(grapheme); ++sample) {
            const int bound = 3 * learner.Standings()[sample].ownDistance / 2;
            learner.ForEachNearRival(grapheme, sample, bound,
                                     [&](size_t rival, int distance) { approaches[rival].Add(distance); });
        }
        return approaches;
    });
}

// Here a grapheme is its own neighbour too, or the universal patterns would not rate it.
CPatternsNeighbours LearnRasterNeighbours(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                                          const CRasterLearner& learner, const CGridSet& graphemes)
{
    constexpr size_t ListLength = 8;
    // No worse raster candidate has its neighbours tried.
    constexpr int Bound = 300;
    return MakeBase(samples, ListLength, [&](size_t grapheme) {
        const auto isKept = [&](size_t index) { return graphemes.Has(samples.Graphemes()[index].grid); };
        CApproaches approaches;
        if (isKept(grapheme))
            approaches[grapheme] = { INT32_MAX, 0 };
        for (const size_t sample : PickSamples(samples, grapheme, VotingSamples)) {
            const std::vector<uint8_t> pixels = samples.GetPixels(sample);
            for (const size_t rival : statistics.RivalsOf(grapheme))
                if (const int distance = isKept(rival) ? learner.GetDistance(rival, pixels) : Bound; distance < Bound)
                    approaches[rival].Add(distance);
        }
        return approaches;
    });
}

} // namespace Kestrel
