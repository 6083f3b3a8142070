// The ordinary words of a language, confirmed by its dictionaries where it has any.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CWordModel : public CModel {
public:
    CWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& language, const CTrigrammChecker* trigrams,
               Vsk::CFlags<ModelClass> refinement = {})
        : CModel(analyzer, refinement | ModelClass::Word, { &language }, trigrams)
    {
    }

    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount); }
    bool IsFormatModel() const override { return isDigitLanguage_; }
    void ProcessDictionaryCandidates(CVariantList& variants) const override;

protected:
    std::optional<CTokenForm> Describe() override;
    void OnInitialized() override;
    void FinishVariants(CVariantList& variants) const override;
    // Decides between l and I on both sides of an apostrophe that is the second character of a word.
    virtual void ResolveAroundApostrophe(CLetter& /*before*/, CLetter& /*after*/) const {}

private:
    void MarkSuspiciousVariants(CVariantList& variants) const override;
    bool AllowsSplitCopies(const CContextVariant& variant) const override;

    // The letters of the language are all digits and their separators.
    bool isDigitLanguage_ = false;
};

// I'll.
class CEnglishWordModel : public CWordModel {
public:
    CEnglishWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& language, const CTrigrammChecker* trigrams)
        : CWordModel(analyzer, language, trigrams, ModelClass::EnglishWord)
    {
    }

private:
    void ResolveAroundApostrophe(CLetter& before, CLetter& after) const override;
};

// l'Italie.
class CRomanicWordModel : public CWordModel {
public:
    CRomanicWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& language, const CTrigrammChecker* trigrams)
        : CWordModel(analyzer, language, trigrams, ModelClass::RomanicWord)
    {
    }

private:
    void ResolveAroundApostrophe(CLetter& before, CLetter& after) const override;
};

} // namespace Kestrel
