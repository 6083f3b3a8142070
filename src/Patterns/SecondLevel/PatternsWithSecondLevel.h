// The base of the stores that read a cell in two levels: their own classifiers rate each variant, and then the
// second-level patterns settle the order of the best ones pair by pair.
#pragma once

#include "Graphemes/Results/RecResult.h"
#include "Patterns/SecondLevel/SecondLevelPatterns.h"

namespace Kestrel {

class CPatternsWithSecondLevel : public CPatterns, public IPatternsSourse {
public:
    // Takes the second level of the store's own name.
    void Initialize(CPatternsManager& manager, const CPatList* filter) override;
    const CSecondLevelPatterns& SecondLevel() const;
    void SetSecondLevel(std::shared_ptr<const CSecondLevelPatterns> patterns) { secondLevel_ = std::move(patterns); }
    // The patterns of roots, or null.
    const CGeneralPatterns* GetPartPatterns() const { return SecondLevel().GetPartPatterns(); }
    const CCompoundComparatorOld& Comparator() const { return comparator_; }

    // Adds the answers of the store's classifiers to the variants that lack them.
    virtual void RecognizeFirstLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell) const = 0;
    void RecognizeBothLevels(std::span<CRecVariant> variants, const CRecognizerImage& cell) const;
    // Also reorders the variants, and spaces their qualities by how clearly each beats the next.
    void RecognizeWithSecondLevel(CRecResult& result, const CRecognizerImage& cell,
                                  SpecialPairs specialPairs = SpecialPairs::Ignore) const;

    CPairDecision CompareVariants(const CRecVariant& first, const CRecVariant& second, const CRecognizerImage& cell,
                                  SpecialPairs specialPairs = SpecialPairs::Ignore) const;
    // Rates both, and gives the margin if a pattern of this very pair has decided.
    std::optional<int> CompareBySecondLevel(CRecVariant& first, CRecVariant& second,
                                            const CRecognizerImage& cell) const;
    // The same from 0, when the second is far better, to 30.
    std::optional<int> CompareBySecondLevelScaled(CRecVariant& first, CRecVariant& second,
                                                  const CRecognizerImage& cell) const;

protected:
    using CPatterns::CPatterns;

    // The second level that decides between two graphemes.
    virtual const CSecondLevelPatterns& SelectSecondLevel(GridId /*first*/, GridId /*second*/) const
    {
        return SecondLevel();
    }

    void SetComparator(CCompoundComparatorOld comparator) { comparator_ = std::move(comparator); }
    void LoadComparator(Vsk::CArchive& archive);
    void SaveComparator(Vsk::CArchive& archive) const;

private:
    CCompoundComparatorOld comparator_;
    std::shared_ptr<const CSecondLevelPatterns> secondLevel_;

    void ReorderBySecondLevel(std::span<CRecVariant> variants, const CRecognizerImage& cell,
                              SpecialPairs specialPairs) const;
};

} // namespace Kestrel
