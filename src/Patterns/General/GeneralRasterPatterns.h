// Raster templates of one shape with their percentiles: the raster classifier of a general store.
#pragma once

#include "Patterns/General/CellMatcher.h"
#include "Patterns/Raster/RasterCompareCode.h"
#include "Patterns/Stores/Patterns.h"

namespace Kestrel {

// The shape, the records and the percentiles belong together: a record can be read only by the
// shape it was made for, and a distance is rated only by the percentiles. Change them through
// SetPatterns, SetFormat or Load, which keep the record size in step with the shape.
class CGeneralRasterPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::GeneralRaster;

    // The classifier must be one of the three raster flags, which the constructor asserts.
    explicit CGeneralRasterPatterns(std::string name, VariantFlag classifier = VariantFlag::GeneralRaster);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return patterns_.Graphemes(); }
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    // Hides graphemes only; the shape and the percentiles stay as they are.
    void Keep(const CPatList* filter) { patterns_.Keep(filter); }

    const CRasterShape& Shape() const { return shape_; }
    const CIndexedPatterns& Patterns() const { return patterns_; }
    const CPercentileTable& Percentiles() const { return percentiles_; }
    const CClassifierPlacement& Placement() const { return placement_; }

    // Whole records of the shape.
    void SetPatterns(const CRasterShape& shape, std::span<const uint8_t> records, CPercentileTable percentiles);
    // The templates are converted if they keep their size, and else dropped.
    void SetFormat(const CRasterShape& shape);

private:
    CRasterShape shape_{ .stretching = StretchFlag::KeepThin };
    // Only kept for the file.
    std::vector<int32_t> furtherParameters_{ 0x24924924, 1100, 100, 500, 300, 300, 200 };
    // Takes its record size from the shape, which must therefore be declared first.
    CIndexedPatterns patterns_{ shape_.GetRecordSize() };
    CPercentileTable percentiles_;
    CClassifierPlacement placement_;
};

// Holds references to the cell and to the store's patterns, shape and percentiles, so it must not
// outlive them, and the store must not change while it is in use.
class CRasterRecognizer final : public CCellMatcher {
public:
    CRasterRecognizer(const CRecognizerImage& cell, const CGeneralRasterPatterns& patterns)
        : CCellMatcher(patterns.Patterns(), patterns.Percentiles(), patterns.Placement()),
          cell_(cell),
          shape_(patterns.Shape())
    {
    }

private:
    const CRecognizerImage& cell_;
    const CRasterShape& shape_;
    // Filled in by Measure, which is const, so one recognizer must not be shared between threads
    // without a lock.
    mutable std::optional<CRasterCompareCode> exact_;
    mutable std::optional<CRasterCompareCode> pruning_;

    int Measure(const uint8_t* record, int bound) const override;
};

} // namespace Kestrel
