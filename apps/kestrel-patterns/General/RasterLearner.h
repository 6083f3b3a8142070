// Makes the raster templates of a general store. Each weighs a pixel by how much more often it is black, or white, in
// its cluster than in all samples, and is scaled so that its distances mean the same as those of the others.
#pragma once

#include "General/FeatureStatistics.h"
#include "Patterns/General/GeneralRasterPatterns.h"

namespace Kestrel {

// What the distances of a store's templates mean.
struct CRasterScale {
    // Of a cluster's own samples, and of cells that show anything else.
    int typical = 380;
    int stranger = 750;
    // A template as far as this gives no variant.
    int limit = 700;

    // From the distances that the learner gives, which have the scale above.
    int Convert(int distance) const;
};

class CRasterLearner {
public:
    CRasterLearner(const CGeneralSamples& samples, std::span<const CCluster> clusters);

    // To the nearest template of the grapheme.
    int GetDistance(size_t grapheme, std::span<const uint8_t> pixels) const;
    // Gives the store the templates of these graphemes, with their percentiles. The handicap lowers every quality.
    void Fill(CGeneralRasterPatterns& store, const CGridSet& graphemes, const CRasterScale& scale = {},
              int handicap = 0) const;

private:
    struct CTemplate {
        CPatId id;
        std::vector<int16_t> weights;
        // As the file has them.
        int32_t normalizer = 0;
        int16_t offset = 0;
    };

    const CGeneralSamples& samples_;
    std::vector<std::vector<CTemplate>> templates_; // by grapheme

    static CTemplate Temper(CTemplate made);
    static CTemplate Rescale(CTemplate made, const CRasterScale& scale);
    static CTemplate MakeTemplate(const CPatId& id, std::span<const float> own, std::span<const float> usual,
                                  int columns);
};

} // namespace Kestrel
