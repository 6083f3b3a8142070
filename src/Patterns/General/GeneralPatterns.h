// The first level of the simple-script, Arabic and CJK stores: universal patterns and raster templates of the same
// graphemes.
#pragma once

#include "Patterns/General/GeneralRasterPatterns.h"
#include "Patterns/General/UniversalPatterns.h"
#include "Patterns/SecondLevel/PatternsWithSecondLevel.h"

namespace Kestrel {

class CGeneralPatterns : public CPatternsWithSecondLevel {
public:
    CGridSet GetGraphemes() const final { return Graphemes(); }
    // Those of the universal patterns.
    const CGridSet& Graphemes() const { return universal_.holder.Patterns().Graphemes(); }
    CGridSet GetAllGraphemes() const { return Graphemes() | raster_.Patterns().Graphemes(); }

    const CUniversalPatternsWithPercentile& Universal() const { return universal_; }
    void SetUniversal(CUniversalPatternsWithPercentile patterns) { universal_ = std::move(patterns); }
    const CGeneralRasterPatterns& Raster() const { return raster_; }
    CGeneralRasterPatterns& Raster() { return raster_; }
    // Of the universal patterns.
    const CClassifierPlacement& Placement() const { return placement_; }

    void RecognizeFirstLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell) const final;
    void RecognizeOfKinds(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                          DrawingManners::MannerSet manners) const;

    const CPatternsWithSecondLevel& GetPatterns(PatternsLevel level) const final;
    std::optional<int> FindGrapheme(GridId grid) const final;
    // Null when there is none for the two patterns that the variants were read with.
    const CCommonDifPattern* GetDifPattern(const CRecVariant& first, const CRecVariant& second) const;

protected:
    // The level decides the classifiers: Simple, Cjk or Font.
    CGeneralPatterns(std::string name, PatternsLevel level, std::string rasterName);

    // The body leaves out the raster templates, which each store puts in a place of its own.
    void LoadBody(Vsk::CArchive& archive, const CPatList* filter);
    void SaveBody(Vsk::CArchive& archive) const;
    void Keep(const CPatList* filter);

private:
    PatternsLevel level_;
    CClassifierPlacement placement_;
    CUniversalPatternsWithPercentile universal_;
    CGeneralRasterPatterns raster_;
    // Only old files have any here; they now belong to the second level.
    CCommonDifPatterns difPatterns_;
};

// Compares two variants of the general store at its level, which must have them both.
class CComparatorWithGeneralPatterns : public CComparatorWithPatterns {
public:
    // The inspector shows the cell as the store's difference patterns have seen it.
    CComparatorWithGeneralPatterns(PatternsLevel level, const IImageInspector& inspector)
        : CComparatorWithPatterns(level), inspector_(inspector)
    {
    }

    CPairDecision Compare(const IPatternsSourse& source, const CRecVariant& first, const CRecVariant& second,
                          const CRecognizerImage& cell) const override;
    std::unique_ptr<IRecVariantsComparator> Clone() const override;

private:
    const IImageInspector& inspector_;
};

} // namespace Kestrel
