// The two lines of the machine-readable zone of a passport (ICAO Doc 9303, format TD3). Their check digits choose among
// the alternatives of the letters.
#pragma once

#include "Context/Models/Model.h"

namespace Kestrel {

class CMRZModel : public CModel {
public:
    explicit CMRZModel(CContextAnalyzer& analyzer) : CModel(analyzer, ModelClass::MRZ) {}

    bool AcceptsFragment(const CContextVariant& variant) const override;
    int GetLengthWeight(int /*letterCount*/) const override { return 30; }
    bool IsFormatModel() const override { return true; }

private:
    std::optional<CTokenForm> Describe() override;
    void FinishVariants(CVariantList& variants) const override;
};

} // namespace Kestrel
