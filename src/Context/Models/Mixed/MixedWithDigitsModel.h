// Letters, a number and letters again, joined by separators, as in the names of products: RS-232-C.
#pragma once

#include "Context/Models/Model.h"

#include <array>

namespace Kestrel {

// The two runs of letters are in the two languages, in either order.
class CMixedWithDigitsModel : public CModel {
public:
    CMixedWithDigitsModel(CContextAnalyzer& analyzer, const CBaseLanguage& first, const CBaseLanguage& second,
                          Vsk::CFlags<ModelClass> classes = ModelClass::MixedWithDigits)
        : CModel(analyzer, classes, { &first, &second })
    {
    }

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override;
    bool HasIdentifierLanguage() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void OnInitialized() override;
    void FinishVariants(CVariantList& variants) const override;
    std::vector<int> FindSeparators(const CContextVariant& variant) const;
    bool ReadParts(CContextVariant& variant, std::span<const int> separators, int first, int last) const;

    std::array<Vsk::CUnicodeSet, 2> letters_;
    Vsk::CUnicodeSet numberCharacters_;
};

class CInnerDigitsModel : public CMixedWithDigitsModel {
public:
    CInnerDigitsModel(CContextAnalyzer& analyzer, const CBaseLanguage& language)
        : CMixedWithDigitsModel(analyzer, language, language, { ModelClass::MixedWithDigits, ModelClass::InnerDigits })
    {
    }
};

} // namespace Kestrel
