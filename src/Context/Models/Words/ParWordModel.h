// Words that start or end with a part in parentheses: (re)print, word(s).
#pragma once

#include "Context/Models/Words/WordModel.h"

namespace Kestrel {

class CParWordModel : public CWordModel {
public:
    CParWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CWordModel(analyzer, language, nullptr, ModelClass::ParWord)
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount) - 2; }

private:
    std::optional<CTokenForm> Describe() override;
    // The search in text without spaces leaves such words alone.
    void OnInitialized() override {}
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
