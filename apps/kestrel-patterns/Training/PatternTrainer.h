// Learns the patterns of one classifier. They start as clusters of each grapheme's samples. Then every sample in turn
// pulls the nearest pattern of its own grapheme and pushes those of the others, each as hard as it is still mistaken. A
// fixed distance competes too and stands for "no letter": non-characters push patterns beyond it, letters pull them
// within, and so a distance comes to mean the same for every grapheme.
#pragma once

#include "Patterns/Features/FeaturePatternSet.h"
#include "Training/PatternModel.h"

namespace Kestrel {

class CPatternTrainer {
public:
    CPatternTrainer(IPatternModel& model, const CSampleSource& source, std::span<const CSample> samples);

    // `patternsPerGrapheme` is for a grapheme of frequency 1. Ends with the patterns published.
    void Train(float patternsPerGrapheme);
    // For each grapheme, how far its samples are from its nearest pattern.
    std::map<GridId, std::vector<int>> MeasureLetters() const;

private:
    struct CCandidate {
        int pattern = 0;
        int distance = 0;
    };
    // The patterns of other graphemes that are near a sample, by grapheme.
    struct CRivals {
        std::array<uint16_t, CNearestPatterns::Capacity> patterns;
        uint16_t count = 0;
    };

    IPatternModel& model_;
    const CSampleSource& source_;
    std::span<const CSample> samples_;
    CRandom random_;
    CGraphemeIndex index_;
    std::vector<GridId> graphemes_; // by pattern

    void AddFirstPatterns(float patternsPerGrapheme);
    void LearnBatch(std::span<const uint32_t> batch, float rate);
    CRivals FindRivals(const CSample& sample) const;
    CCandidate FindOwnPattern(const CSample& sample) const;
    void Learn(const CSample& sample, const CRivals& rivals, float rate);
};

} // namespace Kestrel
