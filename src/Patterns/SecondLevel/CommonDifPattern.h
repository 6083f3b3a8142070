// Linear rules that decide between two variants of a cell. A positive value speaks for the first, and one of a few
// hundred is a clear decision. Both kinds also weigh the variants' geometry penalties and, in Korean, their
// frequencies.
#pragma once

#include "Patterns/DFeatures/DFeature.h"
#include "Patterns/DFeatures/DiffPattern.h"
#include "Patterns/Features/FeatureCatalog.h"
#include "Patterns/SecondLevel/WeightDifFeature.h"

namespace Kestrel {

class CGeneralPatterns;

// For any pair of graphemes; it looks only at what the classifiers have said.
struct CCommonDefaultDifPattern {
    static constexpr int Version = 3;
    static bool IsKnownVersion(int version) { return version >= 1 && version <= Version; }

    int bias = 0;
    // Only kept for the file.
    int auxiliary = 1;
    std::vector<CWeightDifFeature> entries{};

    bool operator==(const CCommonDefaultDifPattern&) const = default;

    int Compare(const CRecVariant& first, const CRecVariant& second) const;
    int64_t GetVariantScore(const CRecVariant& variant) const;

    static CCommonDefaultDifPattern Read(Vsk::CArchive& archive, int version);
    void Write(Vsk::CArchive& archive) const;
};

// What the D-features of a pair pattern are measured on.
struct CInspectedCell {
    const CRecognizerImage& image;
    const IImageInspector& inspector;
    // Without them, the features that read a part of the cell have their default values.
    const CGeneralPatterns* partPatterns = nullptr;
};

// For the kinds that have a part of the cell read: GraphemePair, CjkRoot and RootGraphemePair. The percent is that of
// the better of the two variants being compared.
int CalculateComparisonDFeature(const CInspectedCell& cell, const CDFeature& feature, int percent);

// For one ordered pair of graphemes; it also looks at the cell.
struct CCommonDifPattern {
    enum class Form { Packed, Expanded };

    CDiffPattern::State state = CDiffPattern::State::Edited;
    // Only kept for the file.
    bool toolFlag = true;
    int16_t bias = 0;
    // The value of the rule is its sum in percent of this.
    int16_t scale = 1;
    // Selects the features of the catalogue that have the image weights.
    CFeatureDescriptor selector{};
    std::vector<CWeightDifFeature> entries{};
    std::vector<CDFeature> dFeatures{};
    std::vector<int8_t> imageWeights{};

    bool operator==(const CCommonDifPattern&) const = default;
    bool IsValid() const;
    bool CanDecide() const { return state == CDiffPattern::State::Trained || state == CDiffPattern::State::Tuned; }
    int GetPackedSize() const;

    int Compare(const CRecVariant& first, const CRecVariant& second, const CInspectedCell& cell) const;

    // The version is that of the store.
    static CCommonDifPattern Read(Vsk::CArchive& archive, Form form, int version);
    void Write(Vsk::CArchive& archive, Form form) const;
};

} // namespace Kestrel
