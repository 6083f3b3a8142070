// References to rules of law in English, with up to three subdivisions: 12(b)(6)(d).
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CLegalRuleModel : public CModel {
public:
    CLegalRuleModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CModel(analyzer, ModelClass::LegalRule, { &language })
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    bool AllowsSplitCopies(const CContextVariant&) const override { return true; }
};

} // namespace Kestrel
