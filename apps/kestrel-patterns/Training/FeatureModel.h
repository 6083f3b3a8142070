// The omnifont or the contour patterns while they are being learnt: a mean and a weight for each feature.
#pragma once

#include "Patterns/Features/FeaturePatternSet.h"
#include "Training/PatternModel.h"

namespace Kestrel {

// Keeps each pattern twice: as fractions, which small training steps can shift, and rounded, as
// distances are measured. Patterns are addressed by their place in the order of adding, known and
// new alike. FindNearest searches what the last Publish made, so later changes stay unseen until
// the next one.
class CFeatureModel final : public IPatternModel {
public:
    CFeatureModel(CPaddedFeatures CSample::*features, int featureCount, const CGeometryTable& geometry,
                  const CFeaturePatternSet& known);

    const CFeaturePatternSet& Published() const { return published_; }

    CDistanceScale GetScale() const override;
    std::span<const uint8_t> View(const CSample& sample) const override;
    void AddPattern(CCompactPatId id, std::span<const CSample* const> cluster) override;
    int AddKnownPatterns(GridId grid) override;
    int GetDistance(int pattern, const CSample& sample) const override;
    int GetGeometryPenalty(GridId grid, const CSample& sample) const override;
    // A positive step draws the means towards the sample and lowers the weights of features that
    // differ; a negative one does the reverse.
    void Attract(int pattern, const CSample& sample, float step) override;
    void Publish() override;
    std::vector<CCompactPatId> FindNearest(const CSample& sample) const override;

private:
    template <class Value>
    using CPerFeature = std::array<Value, CPaddedFeatures().size()>;

    struct CPattern {
        CCompactPatId id;
        CPerFeature<float> means{};
        // Weight classes, with all the values between them.
        CPerFeature<float> levels{};
        CPerFeature<float> roundedMeans{};
        CPerFeature<float> roundedWeights{};

        // Must follow every change to the means or levels, or Measure goes on using the old
        // values.
        void Round();
    };

    CPaddedFeatures CSample::*features_;
    int featureCount_;
    // Held by reference, like the known patterns, so both must outlive the model.
    const CGeometryTable& geometry_;
    const CFeaturePatternSet& known_;
    std::vector<CPattern> patterns_;
    CFeaturePatternSet published_;

    static int Measure(const CPattern& pattern, const CPaddedFeatures& features);
    static void Move(CPattern& pattern, const CPaddedFeatures& features, float step);
};

} // namespace Kestrel
