// How the features of the samples lie within each cluster, and which of them tell similar graphemes apart.
#pragma once

#include "General/GeneralSamples.h"

namespace Kestrel {

struct CMoments {
    std::vector<float> means;
    std::vector<float> variances;
};

CMoments MeasureMoments(const CFeatureRows& features, std::span<const size_t> samples);
// The class whose weight is nearest by ratio; the heaviest has the weight 1.
int ToWeightClass(float weight);
// The bytes of a universal pattern.
std::vector<uint8_t> PackPattern(std::span<const float> means, std::span<const float> weights);
// Means as the features of a cell.
std::vector<uint8_t> RoundFeatures(std::span<const float> means);

class CFeatureStatistics {
public:
    CFeatureStatistics(const CGeneralSamples& samples, std::span<const CCluster> clusters);

    // Of each cluster.
    const CFeatureRows& Means() const { return means_; }
    // Within the clusters, of each column.
    const std::vector<float>& Variances() const { return variances_; }
    // The graphemes that look most like this one, the likeliest to be taken for it first.
    const std::vector<size_t>& RivalsOf(size_t grapheme) const { return rivals_[grapheme]; }
    // The best of the given columns for telling rivals apart, in ascending order. A column that says much the same as a
    // better one counts for less.
    std::vector<int> ChooseColumns(std::vector<int> columns, size_t count) const;

private:
    CFeatureRows means_;
    std::vector<float> variances_;
    std::vector<std::vector<size_t>> rivals_;
    // For a choice of pairs of rivals, by column: how far their means lie apart, in deviations.
    std::vector<std::vector<float>> differences_;

    void FindRivals(const CGeneralSamples& samples, std::span<const CCluster> clusters);
};

} // namespace Kestrel
