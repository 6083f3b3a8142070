// Patterns over any selection of the catalogue's features: a mean and a weight class for each, in one byte.
#pragma once

#include "Patterns/Features/FeatureCatalog.h"
#include "Patterns/General/CellMatcher.h"

namespace Kestrel {

struct CUniversalSelection {
    // By default, the features of the omnifont patterns.
    CFeatureSelection features = SelectCharacterFeatures();
    // Of the candidate lists.
    int candidateBound = 1000;
    int candidateCount = 12;

    bool IsValid() const;
    static CUniversalSelection Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// The weighted sum of the squared differences between the features, 0 to 32 each, and as many bytes of a pattern; but
// no more than the bound.
int PatternDistance(const uint8_t* pattern, std::span<const uint8_t> features, int bound);

class CUniversalPatternHolder {
public:
    CUniversalPatternHolder() : CUniversalPatternHolder({}, {}) {}
    // A record is an id and a byte for each selected feature.
    CUniversalPatternHolder(const CUniversalSelection& selection, std::span<const uint8_t> records);

    const CIndexedPatterns& Patterns() const { return patterns_; }
    const CUniversalSelection& Selection() const { return selection_; }
    std::vector<uint8_t> ExtractFeatures(const CRecognizerImage& cell) const { return extractor_.Extract(cell); }
    CCandidateList CreateCandidateList() const { return { selection_.candidateCount, selection_.candidateBound }; }

    void Keep(const CPatList* filter) { patterns_.Keep(filter); }
    static CUniversalPatternHolder Read(Vsk::CArchive& archive, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;

private:
    CUniversalSelection selection_;
    CFeatureExtractor extractor_;
    CIndexedPatterns patterns_;
    // Only kept for the file.
    std::vector<CCurvePoint> qualityLine_{ { 0, 55 }, { 400, 10 }, { 1000, 0 } };
};

struct CUniversalPatternsWithPercentile {
    CUniversalPatternHolder holder;
    CPercentileTable percentiles;

    static CUniversalPatternsWithPercentile Read(Vsk::CArchive& archive, const CPatList* filter);
    void Write(Vsk::CArchive& archive) const;
};

class CUniversalRecognizer final : public CCellMatcher {
public:
    CUniversalRecognizer(const CRecognizerImage& cell, const CUniversalPatternsWithPercentile& patterns,
                         CClassifierPlacement placement)
        : CCellMatcher(patterns.holder.Patterns(), patterns.percentiles, placement),
          cell_(cell),
          holder_(patterns.holder)
    {
    }

    // As EstimateVariants, but subscripts and superscripts are left alone as well.
    void EstimateResult(std::span<CRecVariant> variants) const;

private:
    const CRecognizerImage& cell_;
    const CUniversalPatternHolder& holder_;
    mutable std::vector<uint8_t> features_;

    int Measure(const uint8_t* record, int bound) const override;
};

} // namespace Kestrel
