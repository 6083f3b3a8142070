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
    // The source's graphemes that are not to be learnt are rivals whose patterns are known and stay as they are.
    CPatternTrainer(IPatternModel& model, const CSampleSource& source, std::span<const CSample> samples,
                    const CGridSet& learnt);

    // `patternsPerGrapheme` is for a grapheme of frequency 1. Ends with the patterns published.
    void Train(float patternsPerGrapheme);
    // For each learnt grapheme, how far its samples are from its nearest pattern.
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
        // None of them came near winning when the sample was last learnt from.
        bool areHarmless = false;
    };

    IPatternModel& model_;
    const CSampleSource& source_;
    std::span<const CSample> samples_;
    const CGridSet& learnt_;
    CRandom random_;
    CGraphemeIndex index_;
    std::vector<GridId> graphemes_; // by pattern
    std::vector<CRivals> rivals_;   // by sample

    void AddFirstPatterns(float patternsPerGrapheme);
    int AddClusters(GridId grid, std::span<const CSample> letters, float patternsPerGrapheme);
    void LearnBatch(std::span<const uint32_t> batch, float rate, bool renewsAllRivals);
    CRivals FindRivals(const CSample& sample) const;
    CCandidate FindOwnPattern(const CSample& sample) const;
    void Learn(const CSample& sample, CRivals& rivals, float rate);
};

} // namespace Kestrel
