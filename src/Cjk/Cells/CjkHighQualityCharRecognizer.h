// Runs the simple and the CJK level of a collection for one cell, each only as far as the other leaves it need to.
#pragma once

#include "Cjk/Cells/CjkCharRecognizer.h"
#include "Cjk/Stores/CjkCollectionPatterns.h"
#include "Recognizers/General/SimpleGeneralCharRecognizer.h"

namespace Kestrel {

class CCjkHighQualityCharRecognizer {
public:
    CCjkHighQualityCharRecognizer(const CRecognizerImage& cell, const CCjkCollectionPatterns& collection,
                                  CjkLevelModes modes, const CCjkHeuristics& heuristics);

    void RunQuickStage(bool withSimpleLevel);
    void RunThoroughStage() { cjk_.RunThoroughStage(); }
    // In place of the stages.
    void RecognizeGeneral(const CGridSet& graphemes);
    // Appends the best variants of both levels.
    void BuildCombinedResult(CRecResult& result) const;

    const CGeneralSearch& CjkSearch() const { return cjk_.Search(); }
    const CGeneralSearch& SimpleSearch() const { return simple_.Search(); }

private:
    const CRecognizerImage& cell_;
    const CCjkCollectionPatterns& collection_;
    const CCjkHeuristics& heuristics_;
    CCjkCharRecognizer cjk_;
    CSimpleGeneralCharRecognizer simple_;

    void RunSimpleFirst();
    void RunCjkFirst();
    bool IsSimpleLevelConfident() const;
};

} // namespace Kestrel
