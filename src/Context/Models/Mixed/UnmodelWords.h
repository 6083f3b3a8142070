// The models of words that have no form to speak of.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

// Codes, identifiers and any other mixture of one language's letters with digits and signs.
class CUnmodelWord : public CModel {
public:
    CUnmodelWord(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CModel(analyzer, ModelClass::UnmodelWord, { &language })
    {
    }

    int GetLengthWeight(int letterCount) const override { return letterCount >= 3 ? 0 : -1; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    Vsk::CUnicodeSet CollectDigits() const;
    bool IsPlainWord(const CContextVariant& variant) const;
};

// Any mixture of the letters of all languages with digits, provided that a dictionary holds it: B2B, H2O.
class CMixedUnmodelWord : public CModel {
public:
    explicit CMixedUnmodelWord(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::MixedUnmodelWord) {}

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount) - 1; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    void MarkSuspiciousVariants(CVariantList& variants) const override;
};

// Takes whatever was read, as it was read.
class CEmergencyModel : public CModel {
public:
    explicit CEmergencyModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::Emergency) {}

    int GenerateVariants(CContextVariant variant) override;
    void CollectVariants(CVariantList& result) override;
    int GetLengthWeight(int /*letterCount*/) const override { return 0; }

private:
    std::optional<CTokenForm> Describe() override;
    void OnInitialized() override;
};

} // namespace Kestrel
