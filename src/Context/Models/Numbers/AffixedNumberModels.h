// Numbers with letters glued to them.
#pragma once

#include "Context/Models/Model.h"
#include "Context/Models/Numbers/NumberSuffixes.h"

namespace Kestrel {
class CAffixedNumberModel : public CModel {
public:
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }

protected:
    CAffixedNumberModel(CContextAnalyzer& analyzer, ModelClass modelClass, const CBaseLanguage& language);

    // Once the characters of the affixes are known.
    std::optional<CTokenForm> DescribeWithAffixes() const;

    Vsk::CUnicodeSet affixCharacters_;
};

// An amount after its currency: US$12.
class CPrefixPlusNumberModel : public CAffixedNumberModel {
public:
    CPrefixPlusNumberModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CAffixedNumberModel(analyzer, ModelClass::PrefixPlusNumber, language)
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;

    std::vector<std::u16string_view> prefixes_;
};

// A number with an ordinal ending or a unit: 21st, 5kg.
class CNumberPlusSuffixModel : public CAffixedNumberModel {
public:
    CNumberPlusSuffixModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CAffixedNumberModel(analyzer, ModelClass::NumberPlusSuffix, language)
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;

    std::vector<CNumberSuffix> suffixes_;
};

} // namespace Kestrel
