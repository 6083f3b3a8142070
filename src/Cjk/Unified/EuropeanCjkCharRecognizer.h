// Merges what the European and the CJK recognizers say about one cell. While it works, a variant's quality is on the
// scale of the CJK classifiers and its secondary quality on the European one; at the end they change places.
#pragma once

#include "Cjk/Cells/CjkCollectionCharRecognizer.h"
#include "Cjk/Unified/UnifiedPatterns.h"
#include "Lines/CjkLineComposition.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

struct CEuropeanCjkOptions {
    CCjkRecognitionModes modes{};
    SuperscriptNumerals numerals = SuperscriptNumerals::Ignore;
    // The second level of the unified store orders the variants, and the Korean store also asks the "Normal"
    // collection. Otherwise the collection orders its own variants.
    bool isThorough = true;
    // Chinese or Japanese is read as well as Korean.
    bool expectsIdeographs = false;
};

class CEuropeanCjkCharRecognizer {
public:
    // The result holds the European variants.
    CEuropeanCjkCharRecognizer(const CRecognizerImage& cell, const CEuropeanAndCjkUnifiedPatterns& store,
                               const CRecognizerStores& european, const CGridSet& alphabet, CRecResult& result,
                               const CEuropeanCjkOptions& options);

    EuropeanOrCjk Recognize();
    // With the outcome of an earlier run in place of the CJK recognizer's. That run may not have known the line yet.
    enum class Reranking { KeepOrder, ByGeometry };
    EuropeanOrCjk Rerecognize(const CCompactRecResult& earlier, Reranking reranking = Reranking::KeepOrder);

private:
    bool IsColumn() const { return cell_.GetMetricImage().lineGeometry.isVerticalLine; }
    void RecognizeEuropean();
    void ScoreEuropeanVariant(CRecVariant& variant) const;
    bool NeedsKoreanPass(const CRecResult& cjk) const;
    void RescoreCjkVariants(CRecResult& cjk) const;
    void MergeCjkVariants(CRecResult cjk);
    EuropeanOrCjk Finish();
    void RerecognizeEuropean();
    void FilterByOrientation();
    void ApplyCjkGeometry();
    void CheckSplitReading();
    std::optional<int> ReadPieces() const;
    void RestoreQualities();

    const CRecognizerImage& cell_;
    const CEuropeanAndCjkUnifiedPatterns& store_;
    const CRecognizerStores& european_;
    const CGridSet& alphabet_;
    CRecResult& result_;
    CEuropeanCjkOptions options_;
};

} // namespace Kestrel
