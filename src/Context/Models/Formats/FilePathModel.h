// File paths that start with a drive or a backslash, or end in a well-known extension.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CFilePathModel : public CModel {
public:
    explicit CFilePathModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::FilePath) {}

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return std::max(WordLengthWeight(letterCount) / 2 - 1, 0); }
    int GetConfidence(int letterCount, bool withoutDictionary) const override;

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
    void MarkSuspiciousVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
