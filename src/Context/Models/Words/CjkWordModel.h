// Runs of Chinese, Japanese or Korean characters with their punctuation.
#pragma once

#include "Context/Models/Words/WordModel.h"

namespace Kestrel {

class CCjkWordModel : public CWordModel {
public:
    // CWordModel joins this refinement with ModelClass::Word, so the model carries both classes.
    CCjkWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& language, const CTrigrammChecker* trigrams)
        : CWordModel(analyzer, language, trigrams, ModelClass::CjkWord)
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return ByLength({ 0, 0, 2, 3, 4, 5, 6, 7 }, letterCount); }

private:
    std::optional<CTokenForm> Describe() override;
    // Adds the guide for short runs before calling the base class, which adds the dictionary
    // guide.
    void OnInitialized() override;
};

} // namespace Kestrel
