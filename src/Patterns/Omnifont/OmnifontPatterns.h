// The main classifier: patterns over the character features of many fonts, the limits of each grapheme's place on the
// line, and the rules that settle the order of close readings. Its operations take a cell that is not empty.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Patterns/Features/FeaturePatternSet.h"
#include "Patterns/Omnifont/OmnifontDifPatterns.h"
#include "Patterns/Stores/CellGeometry.h"
#include "Patterns/Stores/NormalizedWeightsTable.h"
#include "Patterns/Stores/Patterns.h"
#include "Patterns/Stores/StandardPatternsFile.h"

namespace Kestrel {

class CRasterPatterns;

// A pattern at this distance or farther gives no variant.
inline constexpr int OmnifontDistanceLimit = 300;

// The weights of the rule that orders two variants for which there is no difference pattern.
struct CPreferenceWeights {
    int16_t omnifontStep = -1;
    int16_t rasterStep = 0;
    int16_t omnifontConfidence = 1;
    int16_t rasterConfidence = 0;
    int16_t bias = 0;
};

// The distances up to which a reading of a grapheme is beyond doubt.
struct CDistanceLimits {
    int16_t raster = 0;
    int16_t omnifont = 0;
};

// What the file of the store holds.
struct COmnifontData {
    CFeaturePatternSet patterns;
    CConfidenceCurve confidence{ { 0, 55 },   { 30, 55 },  { 80, 50 },  { 130, 40 },
                                 { 170, 30 }, { 190, 20 }, { 200, 10 }, { 300, 0 } };
    COmnifontDifPatterns differences;
    CPreferenceWeights preference;
    CGeometryTable geometry;
    CConfidenceCurve smallPunctuationConfidence{ { 0, 30 }, { 1, 30 }, { 3, 20 }, { 5, 10 }, { 8, 0 } };
    std::vector<CDistanceLimits> limits; // by grapheme id
    CNormalizedWeights normalizedWeights;
};

// The marks that RecognizeSmallPunctuation knows.
const CGridSet& SmallPunctuationClassifierGrids();

class COmnifontPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::Omnifont;

    explicit COmnifontPatterns(std::string name, COmnifontData data = {},
                               std::shared_ptr<const CRasterPatterns> rasterPatterns = nullptr);

    const COmnifontData& Data() const { return data_; }
    // The raster store of the same text type.
    const CRasterPatterns& GetRasterPatterns() const;
    // The store that reads accents, which is this one when its name is "Part". May be null.
    const COmnifontPatterns* GetPartPatterns() const;

    bool HasPatterns(GridId grid) const { return data_.patterns.Graphemes().Has(grid); }
    const CGeometryRanges& GetGeometryRanges(GridId grid) const { return data_.geometry[grid]; }
    void SetGeometryRanges(GridId grid, const CGeometryRanges& ranges) { data_.geometry.Set(grid, ranges); }
    bool IsWithinLimits(GridId grid, int omnifontDistance, int rasterDistance) const;
    std::optional<int> GetNormalizedWeight(GridId grid, int distance) const
    {
        return data_.normalizedWeights.GetWeight(grid, distance);
    }

    // Classification

    // Appends a variant for each of the nearest patterns, reading the cell in the given position. The geometry penalty
    // may leave the new variants out of order.
    void RecognizeFeatures(CRecResult& result, const CRecognizerImage& cell, ScriptPosition position,
                           bool useGeometry) const;
    // Adds the marks that a cell too small to have a shape may be, judged by its size and place alone.
    void RecognizeSmallPunctuation(CRecResult& result, const CRecognizerImage& cell) const;
    // The grapheme must have patterns.
    CPatternMatch FindBestPatternOfGrapheme(GridId grid, const CRecognizerImage& cell, bool useGeometry) const;
    // The distance with the penalty for a size or a place that does not suit the grapheme.
    int PenalizeCandidate(GridId grid, const CRecognizerImage& cell, int distance) const;

    // Gives a variant that another classifier proposed the omnifont answer, and leaves its quality alone.
    void CompleteOmnifontAnswer(CRecVariant& variant, const CRecognizerImage& cell) const;
    // The same, and the raster answer too, for every variant.
    void CompleteAnswers(CRecResult& result, const CRecognizerImage& cell) const;

    // Ordering

    // Sorts the variants by comparing them in pairs, and makes their qualities fall strictly.
    void RefineOrder(CRecResult& result, const CRecognizerImage& cell) const;
    // By how much the first variant belongs before the second; nothing when no difference pattern applies.
    std::optional<int> ComparePair(const CRecVariant& first, const CRecVariant& second,
                                   const CRecognizerImage& cell) const;
    // The same from 0 (the second) to 30 (the first), after completing the answers of both.
    std::optional<int> GetPairScore(CRecVariant& first, CRecVariant& second, const CRecognizerImage& cell) const;
    bool IsFirstPreferred(const CRecVariant& first, const CRecVariant& second) const;
    // By how much the omnifont and the raster answers prefer the second variant, from -15 to 15.
    static int GetDistanceStep(const CRecVariant& first, const CRecVariant& second);
    static int GetRasterStep(const CRecVariant& first, const CRecVariant& second);

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override { return data_.patterns.Graphemes(); }
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;

private:
    COmnifontData data_;
    std::shared_ptr<const CRasterPatterns> rasterPatterns_;
    std::shared_ptr<const COmnifontPatterns> partPatterns_;

    void StoreAnswer(CRecVariant& variant, const CPatternMatch& match) const;
    // Returns whether the omnifont evidence is strong enough to reorder the variants.
    bool CompleteAndCheck(CRecResult& result, const CRecognizerImage& cell) const;
    void SortByPairs(CRecResult& result, const CRecognizerImage& cell) const;
};

} // namespace Kestrel
