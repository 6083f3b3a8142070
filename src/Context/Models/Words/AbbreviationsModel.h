// Abbreviations in capitals, with digits and a few joining signs: U.S.A., R&D.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CAbbreviationsModel : public CModel {
public:
    CAbbreviationsModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CModel(analyzer, ModelClass::Abbreviations, { &language })
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount) - 1; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
