// Tokens made of punctuation and symbols alone: dashes, ellipses, bullets, leaders, a number sign.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CPunctStringModel : public CModel {
public:
    explicit CPunctStringModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::PunctString) {}

    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount); }
    int GetConfidence(int letterCount, bool withoutDictionary) const override;

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    bool ReadKnownString(CContextVariant& variant) const;
};

} // namespace Kestrel
