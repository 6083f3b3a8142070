// The fastest of the trained classifiers, which sees a cell first unless the text layer or the user patterns know it:
// weighted templates that are laid over the cell after it has been stretched to their size. Its operations take a cell
// that is not empty.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Raster/RasterCompareCode.h"
#include "Patterns/Raster/RasterDiffPatterns.h"
#include "Patterns/Raster/RasterPatternTable.h"
#include "Patterns/Stores/CellGeometry.h"
#include "Patterns/Stores/NormalizedWeightsTable.h"
#include "Patterns/Stores/Patterns.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {

// What the file of the store holds.
struct CRasterData {
    CRasterPatternTable table;
    CConfidenceCurve confidence{ { 0, 55 }, { 180, 50 }, { 290, 40 }, { 370, 30 }, { 380, 20 }, { 400, 0 } };
    CGeometryTable geometry;
    CRasterDiffPatterns differences;
    CNormalizedWeights normalizedWeights;
};

class CRasterPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Raster;
    static constexpr int MaxQualityDifference = 2048;

    explicit CRasterPatterns(std::string name, CRasterData data = {});

    const CRasterData& Data() const { return data_; }
    CStretchKey GetStretchKey() const { return data_.table.Shape().GetStretchKey(); }
    bool HasPatterns(GridId grid) const { return data_.table.Index().Graphemes().Has(grid); }
    // The index in the table of the template with exactly this id.
    std::optional<int> FindPattern(const CPatId& id) const;
    std::optional<int> GetNormalizedWeight(GridId grid, int distance) const
    {
        return data_.normalizedWeights.GetWeight(grid, distance);
    }

    // Appends a variant for every grapheme that has a template near enough, reading the cell in the given position.
    // The variants come in the order of the grapheme ids.
    void Recognize(CRecResult& result, const CRecognizerImage& cell, ScriptPosition position, bool useGeometry) const;

    // For asking about single graphemes of a cell; make it once for them all.
    CRasterCompareCode MakeCompareCode(const CRecognizerImage& cell) const;
    // The nearest template of a grapheme that has some. The distance includes the geometry penalty.
    CRasterMatch FindBestPattern(GridId grid, const CRecognizerImage& cell, const CRasterCompareCode& code,
                                 ScriptPosition position = ScriptPosition::Normal) const;
    // Gives the variant a fresh raster answer, if its grapheme has templates, and leaves its quality alone.
    void CompleteRasterAnswer(CRecVariant& variant, const CRecognizerImage& cell, const CRasterCompareCode& code) const;

    // By how much the first variant belongs before the second; nothing when no difference pattern applies.
    std::optional<int> ComparePair(const CRecVariant& first, const CRecVariant& second,
                                   const CRecognizerImage& cell) const;
    // How much nearer the first answer is than the second, relative to the nearer one; 0 unless both have an answer of
    // the classifier, which is Raster or CjkFontRaster.
    static int GetQualityDifference(const CRecVariant& first, const CRecVariant& second,
                                    VariantFlag classifier = VariantFlag::Raster);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return data_.table.Index().Graphemes(); }
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    CRasterData data_;

    int Penalize(GridId grid, const CCellGeometry& cell, ScriptPosition position, int distance) const;
    void StoreAnswer(CRecVariant& variant, const CRasterMatch& match) const;
    void StoreAttribute(CRecVariant& variant, const CRasterMatch& match) const;
};

} // namespace Kestrel
