// Learns universal patterns. Each starts from the means and the variances of its cluster; then the samples that lie
// nearly as near to a rival pull their own pattern closer and push the rival's away.
#pragma once

#include "General/FeatureStatistics.h"
#include "Patterns/General/UniversalPatterns.h"

namespace Kestrel {

// How a sample lies to the patterns.
struct CSampleStanding {
    int ownPattern = 0;
    int ownDistance = 0;
    // -1 if the grapheme has no rivals.
    int rivalPattern = -1;
    int rivalDistance = INT32_MAX;

    // Near 1 for a sample that is surely misread, and near 0 for one that is safe.
    float GetRisk() const;
};

class CUniversalLearner {
public:
    // Half of the samples end up nearer to their patterns than the typical distance.
    CUniversalLearner(const CGeneralSamples& samples, const CFeatureStatistics& statistics,
                      std::span<const CCluster> clusters, std::vector<int> columns, int typicalDistance);

    // By sample.
    const std::vector<CSampleStanding>& Standings() const { return standings_; }
    size_t GetGraphemeOf(int pattern) const { return clusters_[pattern].grapheme; }
    // Calls visit(rival grapheme, distance) for each rival of the sample's grapheme that is nearer than the bound.
    void ForEachNearRival(size_t grapheme, size_t sample, int bound,
                          const std::function<void(size_t, int)>& visit) const;
    CUniversalPatternHolder MakeHolder(const CGridSet& graphemes, int candidateBound) const;

private:
    struct CPattern {
        std::vector<float> means;
        std::vector<float> weights;
    };

    const CGeneralSamples& samples_;
    const CFeatureStatistics& statistics_;
    std::span<const CCluster> clusters_;
    std::vector<int> columns_;
    CFeatureRows features_;
    std::vector<int> firstPatterns_; // by grapheme, and the end
    std::vector<CPattern> patterns_;
    // Multiply the weights of all patterns.
    std::vector<float> commonWeights_;
    CFeatureRows packed_;
    std::vector<CSampleStanding> standings_;

    void StartPatterns();
    void Rescale(int typicalDistance);
    void MeasureStandings(bool withRivals);
    void FindNearest(size_t grapheme, size_t sample, int& pattern, int& distance) const;
    void LearnFromRiskySamples(int round, float rate);
    void Learn(size_t sample, float rate);
};

} // namespace Kestrel
