// A cell as a script sees it, with the pattern stores that answer the script's questions about its variants.
#pragma once

#include "Patterns/Raster/RasterCompareCode.h"
#include "Patterns/Structural/StructuralExpert.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"

namespace Kestrel {

class CCellAnalysis final : ICellClassifiers {
public:
    // The style is the data name of the stores.
    CCellAnalysis(const CStructuralSubject& subject, std::string_view style);
    CCellAnalysis(const CCellAnalysis&) = delete;
    CCellAnalysis& operator=(const CCellAnalysis&) = delete;

    CCalligraphAnalyzerContext& Context() { return context_; }

private:
    const CStructuralSubject subject_;
    CCalligraphAnalyzerContext context_;
    mutable std::optional<CRasterCompareCode> compareCode_;

    void CompleteAnswer(CRecVariant& variant, VariantFlag classifier) const override;
    bool HasClassifier(VariantFlag classifier) const override;
    int CompareRasterAnswers(const CRecVariant& first, const CRecVariant& second) const override;
    std::optional<int> GetOmnifontPairScore(GridId first, GridId second) const override;
    std::optional<int> CompareByRasterPatterns(CRecVariant& first, CRecVariant& second) const override;
};

} // namespace Kestrel
