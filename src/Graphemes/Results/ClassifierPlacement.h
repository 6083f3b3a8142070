// Where one classifier's answer lives in a variant. Stores write their answers through a placement, which keeps the
// variant's percent and drawing manner in step with them.
#pragma once

#include "Graphemes/Results/PatId.h"
#include "Graphemes/Results/RecVariant.h"

#include <optional>

namespace Kestrel {

class CClassifierPlacement {
public:
    // One classifier's flag; that of the omnifont, raster or contour classifier may come with PercentPairs.
    explicit CClassifierPlacement(VariantFlags classifier);

    VariantFlags GetFlags() const { return flags_; }
    bool IsPresentIn(const CRecVariant& variant) const { return variant.flags.HasAll(flags_); }
    bool HasPercentPair() const { return flags_.HasAny(PercentCarryingFlags); }

    // These read the fields whether or not the classifier has answered.
    const CClassifierAnswer& GetAnswer(const CRecVariant& variant) const { return variant.*answer_; }
    int GetConfidence(const CRecVariant& variant) const;
    int GetPercent(const CRecVariant& variant) const;
    // Without an answer: the whole grapheme, and MaxDistance.
    CPatId GetPatId(const CRecVariant& variant) const;
    int GetDistance(const CRecVariant& variant) const;

    // A fresh variant with this one answer.
    CRecVariant InitVariant(int confidence, const CPatId& pattern, int distance, int percent = NeutralPercent) const;
    // Adds the answer to a variant of the pattern's grapheme. The main quality stays.
    void StoreResult(CRecVariant& variant, int confidence, const CPatId& pattern, int distance,
                     int percent = NeutralPercent) const;
    // For one of a batch of answers: the caller recalculates the percent and the kind afterwards.
    void StorePackedResult(CRecVariant& variant, const CPatId& pattern, int distance, CPercentPair pair) const;
    // Raises the main quality to this classifier's confidence, if it has answered, and returns it.
    int RaiseMainQuality(CRecVariant& variant) const;

    // Only when the source has the answer and the target does not.
    static void CopyAnswer(VariantFlags classifier, CRecVariant& target, const CRecVariant& source);

private:
    static constexpr int NeutralPercent = 100;

    VariantFlags flags_;
    CClassifierAnswer CRecVariant::*answer_;

    bool HasKind() const { return !flags_.HasAny({ VariantFlag::Omnifont, VariantFlag::Contour }); }
    void WriteAnswer(CRecVariant& variant, int confidence, const CPatId& pattern, int distance, int percent) const;
};

// The mean of the classifiers' percents, in which a confident classifier weighs far more than a doubtful one.
void CalculateVariantPercent(CRecVariant& variant);
// The drawing manner that the best percent backs.
void CalculateVariantKind(CRecVariant& variant);
int GetClassifierWeight(int confidence);

// Over the classifiers that give a percent; `fallback` when none of them has answered.
int GetLargestClassifierValue(const CRecVariant& variant, int fallback);
int GetSmallestClassifierValue(const CRecVariant& variant, int fallback);

} // namespace Kestrel
