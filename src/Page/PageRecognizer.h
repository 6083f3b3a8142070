// The page driver. It orders the work of one page: drop capitals, the languages of the blocks, the blocks line by
// line, and the second stage. It reports progress to the host and stops when the host asks.
#pragma once

#include "Hypotheses/MainTextRecognizer.h"
#include "Lines/DropCapitals.h"
#include "Page/Languages/PageLanguageRecognizer.h"
#include "Page/RecognizerTips.h"
#include "Page/Text/TextWriter.h"
#include "Platform/Vsk/Current.h"

namespace Kestrel {

class CPageLayer;
class CXClassifier;

class CPageRecognizer final : private IPageContext {
public:
    // The callback and the text layer may be null.
    CPageRecognizer(IPageSession& session, std::span<CPageBlock> blocks, IRecognizerCallback* callback,
                    const CTextLayer* textLayer, CXClassifier& layerClassifier);
    ~CPageRecognizer();

    // Call it once. False when the host has stopped the page; the lines read until then are in the result.
    bool Recognize();

private:
    void PrepareTextLayer(const CTextLayer& layer, std::span<const CPageBlock> blocks);
    void FindDropCaps();
    bool DetectLanguages();
    CBlockLanguages DetectBlockLanguages(int block, const CLanguageIdSet& confirmed);
    bool RecognizeBlocks();
    void ReadBlock(int block);
    void OnLineExtracted(const Vsk::CPtr<CTopLevelLineImage>& image, int lineIndex);
    bool TakeLineFromLayer(const CTopLevelLineImage& image, int lineIndex);
    void RecognizeLine(const Vsk::CPtr<CTopLevelLineImage>& image, int lineIndex);
    bool ReportProgress(RecognitionStage stage, int block, const CRect& line);

    CContextAnalyzer& Analyzer() override;
    void ActivateBlockLanguages(int block) override;
    void ActivateLanguages(const CLanguageIdSet& languages) override;
    bool KeepsAlternatives() const override;
    Vsk::rational& LinePitch() override { return linePitch_; }
    void OnLineRecognition(const CLine& line) override;
    void OnHypothesis(const CNormalHypothesis& reading) override;
    void PrepareSecondStage() override;
    void SetupBlock(int block) override;
    bool ReportSecondStageProgress(const CLine& line) override;

    IPageSession& session_;
    IRecognizerCallback* callback_;
    CBlockLayoutOptimizer layout_;
    CXClassifier& layerClassifier_;
    // Null without a text layer.
    std::unique_ptr<CPageLayer> textLayer_;
    CRecognizerTips tips_;
    CDropCapFinder dropCaps_;
    CTextWriter writer_;
    Vsk::CScopedCurrent<IPageContext> currentPage_{ *this };
    Vsk::CScopedCurrent<CDropCapFinder> currentDropCaps_{ dropCaps_ };
    CMainTextRecognizer recognizer_;

    std::vector<CBlockLanguages> blockLanguages_;
    bool isDetectingLanguages_ = false;
    int linesToDetect_ = 0;
    int linesDetected_ = 0;
    int lastLineWithContent_ = -1;
    bool isStopped_ = false;
    Vsk::rational linePitch_ = -1;
};

} // namespace Kestrel
