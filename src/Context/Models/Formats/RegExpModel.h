// The tokens that a regular expression of the host describes.
#pragma once

#include "Context/Models/Model.h"
#include "Platform/Machines/Machine.h"

namespace Kestrel {

class CRegExpModel : public CModel {
public:
    CRegExpModel(CContextAnalyzer& analyzer, const CBaseLanguage& language, std::u16string pattern,
                 Vsk::CFlags<ModelClass> classes = ModelClass::RegExp)
        : CModel(analyzer, classes, { &language }), patternText_(std::move(pattern))
    {
    }

    int GetLengthWeight(int letterCount) const override { return NumberLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }
    bool HasIdentifierLanguage() const override { return false; }

    const Machines::MachinePtr& Pattern() const { return pattern_; }

private:
    // Throws when the pattern is malformed.
    std::optional<CTokenForm> Describe() override;
    void MarkSuspiciousVariants(CVariantList& variants) const override;
    bool AllowsSplitCopies(const CContextVariant&) const override { return true; }

    std::u16string patternText_;
    Machines::MachinePtr pattern_;
};

// Its brackets must balance as well, which no regular expression can say.
class CFormulaModel : public CRegExpModel {
public:
    CFormulaModel(CContextAnalyzer& analyzer, const CBaseLanguage& language, std::u16string pattern)
        : CRegExpModel(analyzer, language, std::move(pattern), { ModelClass::RegExp, ModelClass::Formula })
    {
    }

private:
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
