// The second opinion for doubtful cells: patterns over the directions and densities of a character's contour.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/Features/FeaturePatternSet.h"
#include "Patterns/Stores/NormalizedWeightsTable.h"
#include "Patterns/Stores/Patterns.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {

class COmnifontPatterns;

// A pattern at this distance or farther gives no variant.
inline constexpr int ContourDistanceLimit = 500;

// What the file of the store holds.
struct CContourData {
    CFeaturePatternSet patterns;
    CConfidenceCurve confidence{ { 0, 55 },   { 60, 55 },  { 100, 50 }, { 150, 40 },
                                 { 210, 30 }, { 290, 20 }, { 380, 10 }, { 460, 0 } };
    CNormalizedWeights normalizedWeights;
};

// The geometry penalty is that of the omnifont store of the same text type.
class CContourPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Contour;

    explicit CContourPatterns(std::string name, CContourData data = {});

    const CContourData& Data() const { return data_; }
    bool HasPatterns(GridId grid) const { return data_.patterns.Graphemes().Has(grid); }
    std::optional<int> GetNormalizedWeight(GridId grid, int distance) const
    {
        return data_.normalizedWeights.GetWeight(grid, distance);
    }

    // Whether the other classifiers have left enough doubt to pay for the contours.
    static bool IsContourCheckUseful(const CRecResult& result, const CRLEImage& cell);
    // Appends a variant for each of the nearest patterns, without sorting or merging.
    void Recognize(CRecResult& result, const CRecognizerImage& cell, bool useGeometry) const;
    // Gives the variants that other classifiers proposed the contour answer, and leaves their qualities alone.
    void RecognizeVariants(std::span<CRecVariant> variants, const CRecognizerImage& cell, bool useGeometry) const;
    void RecognizeVariant(CRecVariant& variant, const CRecognizerImage& cell, bool useGeometry) const;
    // The nearest pattern of a grapheme that has patterns.
    CPatternMatch GetDistance(GridId grid, const CRecognizerImage& cell, bool useGeometry) const;

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return data_.patterns.Graphemes(); }
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    CContourData data_;
    std::shared_ptr<const COmnifontPatterns> omnifontPatterns_;

    int Penalize(const CPatternMatch& match, const CRecognizerImage& cell, bool useGeometry) const;
    void StoreAnswer(CRecVariant& variant, const CPatternMatch& match, int penalizedDistance) const;
};

} // namespace Kestrel
