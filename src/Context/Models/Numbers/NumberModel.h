// Numbers, with the separators inside them and the signs around them.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

// In European or Thai digits.
class CNumberModel : public CModel {
public:
    explicit CNumberModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::Number) {}

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return NumberLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void OnInitialized() override;
    void FinishVariants(CVariantList& variants) const override;
    void AddSigns(CTokenForm& form) const;
    bool ReadsThaiDigits() const;
    bool IsNumber(const CContextVariant& variant) const;
    bool AreImplausibleSeparators(const CLetter& left, const CLetter& right) const;
};

// In European or Arabic-Indic digits, as they stand in Arabic text.
class CArabicNumberModel : public CModel {
public:
    CArabicNumberModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CModel(analyzer, ModelClass::ArabicNumber, { &language })
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return NumberLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
