// Roman numerals up to XXXIX, perhaps with a raised ordinal ending.
#pragma once

#include "Context/Models/Model.h"
#include "Context/Models/Numbers/NumberSuffixes.h"

namespace Kestrel {

// Describe fills endings_ and the reading methods only look at them, so one description serves all
// fragments.
class CRomanNumberModel : public CModel {
public:
    CRomanNumberModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CModel(analyzer, ModelClass::RomanNumber, { &language })
    {
    }

    int GetLengthWeight(int letterCount) const override { return NumberLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    // May change the variant even when it returns false, so a rejected variant has to be dropped.
    bool ReadNumeral(CContextVariant& variant) const;
    // Expects start just behind the numeral and a value from 1 to 39.
    bool ReadEnding(CContextVariant& variant, int start, int value) const;

    // Only those that may be raised.
    std::vector<CNumberSuffix> endings_;
};

} // namespace Kestrel
