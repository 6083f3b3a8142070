// The raster templates while they are being learnt: a signed weight for each pixel.
#pragma once

#include "Patterns/Raster/RasterPatternTable.h"
#include "Training/PatternModel.h"

namespace Kestrel {

// Patterns are addressed by their place in patterns_, which only grows, so the numbers the trainer
// holds stay valid. Changing patterns is for one thread at a time; FindNearest may run in parallel
// between changes.
class CRasterModel final : public IPatternModel {
public:
    // Both tables are kept by reference and must outlive the model.
    CRasterModel(const CGeometryTable& geometry, const CRasterPatternTable& known) : geometry_(geometry), known_(known)
    {
    }

    // Holds no learnt patterns until the first Publish, and lags behind Attract until the next.
    const CRasterPatternTable& Published() const { return published_; }

    CDistanceScale GetScale() const override;
    // The span points into the sample, which must outlive it.
    std::span<const uint8_t> View(const CSample& sample) const override { return sample.pixels; }
    void AddPattern(CCompactPatId id, std::span<const CSample* const> cluster) override;
    int AddKnownPatterns(GridId grid) override;
    int GetDistance(int pattern, const CSample& sample) const override;
    int GetGeometryPenalty(GridId grid, const CSample& sample) const override;
    void Attract(int pattern, const CSample& sample, float step) override;
    void Publish() override;
    std::vector<CCompactPatId> FindNearest(const CSample& sample) const override;

private:
    template <class Value>
    using CPerPixel = std::array<Value, RasterSide * RasterSide>;

    struct CPattern {
        CCompactPatId id;
        // Moves too small to change the rounded value add up here over many samples.
        CPerPixel<float> weights{};
        CPerPixel<int8_t> rounded{};
        int total = 1;    // of the sizes of the rounded weights
        int positive = 0; // the sum of those above zero

        void Round();
    };

    const CGeometryTable& geometry_;
    const CRasterPatternTable& known_;
    std::vector<CPattern> patterns_;
    CRasterPatternTable published_;

    static int Measure(const CPattern& pattern, const CPerPixel<uint8_t>& pixels);
    static void Move(CPattern& pattern, const CPerPixel<uint8_t>& pixels, float step, float agreement);
};

} // namespace Kestrel
