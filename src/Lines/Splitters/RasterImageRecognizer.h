// The cell of an ordinary line. It drives the character recognizers over its image in up to three passes, grades the
// variants they give, and offers the cell to the user patterns once its word is known.
#pragma once

#include "Lines/Graph/ImageSplitter.h"
#include "Recognizers/CellRequest.h"

namespace Kestrel {

struct CCachePatternLabel;
struct CCellSplit;

class CRasterImageRecognizer : public CImageRecognizer {
public:
    // `start` is the cut at which the image begins.
    CRasterImageRecognizer(CMetricImage image, CLineFragment& fragment, CLineBoundsIterator start);
    CRasterImageRecognizer(const CRasterImageRecognizer& other, CLineFragment& fragment);

    std::unique_ptr<CGLDArc> Clone() const override;
    std::unique_ptr<CImageRecognizer> CloneFor(CLineFragment& fragment) const override;

    BoundOrder CompareWithCut(const CImageSplitter& cut) const override { return start_.Compare(cut.Cut()); }
    int GetInnerGapCount() const override;
    CutLocation GetStartCutClass() const override { return ClassifyCut(StartCut()); }
    CutLocation GetEndCutClass() const override { return ClassifyCut(EndCut()); }
    CVerticalMismatch CompareVerticalExtent(const CImageRecognizer& other) const override;
    bool IsReliableLetter() const override;
    StructuralVerdict GetStructuralVerdict(CRecVariant& variant) override;

    void CompleteResult() override;
    void Recognize() override;
    void RecognizeWithUserPatterns() override;
    void ContinueRecognition() override;
    void FinishRecognition() override;

    void TrainUserPattern(GridId grapheme, int confirmationLevel, ScriptPosition position,
                          std::optional<int> weightPercent, std::u16string_view text) override;
    // A person has said what the cell is; a label without a grapheme skips it.
    void ApplyTrainedLabel(CCachePatternLabel label);

protected:
    // Forgets what only the graph of the original knew about the cell.
    void MarkInherited();

private:
    enum class Alternatives { Add, Skip };

    CutLocation ClassifyCut(const CImageSplitter& cut) const;
    RecognizerModes BuildRecognitionMode() const;
    CCellRequest BuildRequest(RecognizerModes mode) const;
    template <class TPass>
    void RunOmnifont(const CCellRequest& request, TPass pass);

    void Start(Alternatives alternatives);
    void RecognizeFully(Alternatives alternatives);
    void AddAlternativeArc(CCellSplit& split, RecognizerModes mode);
    void RecognizeAgain();
    void AddArabicVariants();
    void TakeFindings(const CCellFindings& findings);

    bool IsTopVariantTypical() const override;
    bool MayBeDescendingDigit() const;
    bool IsTopVariantSure() const;
    void LimitCertainty(CRecVariant& variant) const;
    void FavourCleanCacheReading();
    // With the slant that its line was read without.
    CMetricImage GetPrintedImage() const;

    CLineBoundsIterator start_;
    bool mayTeach_ = true;
    bool isStarted_ = false;
    // The structural checks have run in full.
    bool isChecked_ = false;
    bool isContourAsked_ = false;
};

} // namespace Kestrel
