// Citations of journals by year, volume and pages: 1998;12:345-350.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

// Screens fragments cheaply by length, colon and hyphen, and leaves the exact order of the parts
// to FinishVariants, which sees whole readings; length counts with the full word weight.
class CJournalIndexModel : public CModel {
public:
    explicit CJournalIndexModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::JournalIndex) {}

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int letterCount) const override { return WordLengthWeight(letterCount); }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
