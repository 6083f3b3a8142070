// Decides between any two variants of a cell: by a rule for the very pair, by one for the kinds of recognizers that
// have read them, or by which is the commoner.
#pragma once

#include "Graphemes/Shapes/SpecialPairSet.h"
#include "Images/Statistics/PiecewiseLinear.h"
#include "Patterns/RecognitionSystem.h"
#include "Patterns/SecondLevel/CommonDifPatterns.h"
#include "Patterns/SecondLevel/Comparators.h"
#include "Patterns/Stores/Patterns.h"

namespace Kestrel {

RecognitionSystem GetRecognitionSystem(const CRecVariant& variant);

// The default difference patterns by pair of recognition systems.
class CCompoundDefaultComparator {
public:
    // Falls back on the parents of the systems. Null when there is none.
    const CCommonDefaultDifPattern* Find(CRecognitionSystemRange systems) const;
    void Set(CRecognitionSystemRange systems, CCommonDefaultDifPattern pattern);

    static CCompoundDefaultComparator Read(Vsk::CArchive& archive);
    static CCompoundDefaultComparator ReadOld(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;

private:
    std::map<std::pair<RecognitionSystem, RecognitionSystem>, CCommonDefaultDifPattern> patterns_;

    static CCompoundDefaultComparator ReadPatterns(Vsk::CArchive& archive, int patternVersion);
};

enum class SpecialPairs { Ignore, Consult };

struct CSecondLevelData {
    CCommonDifPatterns pairPatterns;
    CCompoundDefaultComparator defaultPatterns;
    // From a variant's percent to its second-level quality.
    std::map<RecognitionSystem, std::vector<CCurvePoint>> curves{ { RecognitionSystem::AnySystem,
                                                                    { { 0, 55 }, { 100, 0 } } } };
    CSpecialPairSet specialPairs;
};

class CSecondLevelPatterns final : public CPatterns {
public:
    static constexpr PatternsKind Kind = PatternsKind::SecondLevel;

    explicit CSecondLevelPatterns(std::string name, CSecondLevelData data = {})
        : CPatterns(std::move(name)), data_(std::move(data))
    {
    }

    PatternsKind GetKind() const override { return Kind; }
    CGridSet GetGraphemes() const override;
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    void Load(Vsk::CArchive& archive, const CPatList* filter) override;
    void Save(Vsk::CArchive& archive) const override;
    std::unique_ptr<CPatterns> CreateSubset(const CPatList* filter) const override;
    void Keep(const CPatList* filter) { data_.pairPatterns.Keep(filter); }

    const CSecondLevelData& Data() const { return data_; }
    // The patterns of roots. Null for the second level of those patterns themselves: a part has no parts.
    const CGeneralPatterns* GetPartPatterns() const { return partPatterns_.get(); }

    // Gives the variants that have a percent their second-level quality.
    void CalculateEstimates(std::span<CRecVariant> variants) const;
    CPairDecision ComparePair(const CRecVariant& first, const CRecVariant& second, const CRecognizerImage& cell,
                              SpecialPairs specialPairs = SpecialPairs::Ignore) const;

private:
    CSecondLevelData data_;
    std::shared_ptr<const CGeneralPatterns> partPatterns_;

    CPairDecision CompareOrderedPair(const CRecVariant& first, const CRecVariant& second,
                                     const CRecognizerImage& cell) const;
};

} // namespace Kestrel
