// Words of two parts of different kinds, joined by a separator.
#pragma once

#include "Context/Models/Model.h"

#include <array>

namespace Kestrel {
class CMixedWordModel : public CModel {
public:
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount); }

protected:
    // Where a word divides, and which of the two parts comes before the separator and which after it.
    struct CSplit {
        int separator;
        int before;
        int after;
    };

    CMixedWordModel(CContextAnalyzer& analyzer, ModelClass modelClass, std::vector<const CBaseLanguage*> languages)
        : CModel(analyzer, { ModelClass::MixedWord, modelClass }, std::move(languages))
    {
    }

    // What the models of all such words have in common, once the parts are known.
    CTokenForm DescribeParts() const;
    // Appends the readings that the split yields.
    virtual void AddSplitReadings(const CContextVariant& variant, CSplit split, CVariantList& result) const = 0;
    // The reading with every letter narrowed to its part.
    std::optional<CContextVariant> SplitAtSeparator(const CContextVariant& variant, CSplit split) const;

    std::array<Vsk::CUnicodeSet, 2> parts_;

private:
    void OnInitialized() override;
    void FinishVariants(CVariantList& variants) const override;
};

// Parts in two alphabets: web-сайт, Windows'ом.
class CDualLangWordModel : public CMixedWordModel {
public:
    CDualLangWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& first, const CBaseLanguage& second)
        : CMixedWordModel(analyzer, ModelClass::DualLangWord, { &first, &second })
    {
    }

private:
    std::optional<CTokenForm> Describe() override;
    void AddSplitReadings(const CContextVariant& variant, CSplit split, CVariantList& result) const override;
    void MarkSuspiciousVariants(CVariantList& variants) const override;

    // What each language may append to a foreign word after an apostrophe.
    std::array<std::vector<std::u16string>, 2> endings_;
};

// A word and a number: 20-year, B-52.
class CLangDigitWordModel : public CMixedWordModel {
public:
    CLangDigitWordModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CMixedWordModel(analyzer, ModelClass::LangDigitWord, { &language })
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount) + 1; }

private:
    std::optional<CTokenForm> Describe() override;
    enum Part { LetterPart, NumberPart };

    void AddSplitReadings(const CContextVariant& variant, CSplit split, CVariantList& result) const override;
};

// Gives the letters before `boundary` the one language, and the rest the other.
void TagLetterLanguages(CContextVariant& variant, int boundary, LanguageId before, LanguageId after);

} // namespace Kestrel
