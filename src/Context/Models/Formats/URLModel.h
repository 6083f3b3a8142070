// Web and e-mail addresses.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

// Accepts a word as a web or e-mail address: Describe limits the characters that it may hold, and
// FinishVariants drops the variants that cannot be read as one.
class CURLModel : public CModel {
public:
    explicit CURLModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::URL) {}

    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount) - 1; }
    int GetConfidence(int letterCount, bool withoutDictionary) const override;
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
