// Telephone numbers: after a plus sign, after an area code in parentheses, or after a label such as "Tel.:".
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CPhoneNumberModel : public CModel {
public:
    CPhoneNumberModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CModel(analyzer, ModelClass::PhoneNumber, { &language })
    {
    }

    int GetLengthWeight(int letterCount) const override { return std::max(WordLengthWeight(letterCount), 1); }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    // Otherwise the parenthesis of an area code would only ever be leading punctuation.
    bool AllowsSplitCopies(const CContextVariant&) const override { return true; }

    std::vector<std::u16string_view> labels_;
};

} // namespace Kestrel
