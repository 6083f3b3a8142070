// The working session: keeps the host's parameter sets and the pattern stores, makes one set current for the layers
// below, and carries out the operations. The host reaches it only through CRecognizerSessionGuard.
#pragma once

#include "Graphemes/Languages/ActiveParams.h"
#include "Lines/Graph/CellEnvironment.h"
#include "Lines/LineFactory.h"
#include "Page/PageSession.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Recognizers/LetterWeight.h"
#include "Session/RecognizerParamsPool.h"
#include "TextLayer/Classifier.h"
#include "Training/TrainingManager.h"

#include <Kestrel/RecognizerSession.h>

namespace Kestrel {

class CRecognizerSession final : private IPageSession {
public:
    CRecognizerSession();

    int RegisterParams(CRecognizerParams params);
    bool ReleaseParams(int paramsId, bool keep) { return pools_.Release(paramsId, keep); }
    CPageFlags RecognizePage(std::span<CPageBlock> blocks, IRecognizerCallback* callback, const CTextLayer* textLayer);
    std::vector<CCharacterAnswer> RecognizeCharacters(const CCharacterCell& cell, int paramsId);
    void AddUserWords(int paramsId, std::span<const CUserWord> words);
    void ClearUserWords(int paramsId);
    void SetTrainingHost(ITrainingHost* host) { training_.SetHost(host); }
    // Training ends, but a step that is running is finished first.
    void SaveUserPatterns();
    bool IsInTrainingStep() const { return training_.State() == TrainingState::InStep; }
    void PreloadPatterns();

    // Ends an operation, however it went: afterwards nothing of the session is current.
    void Deselect();

private:
    // What the layers below reach of the parameter set that is being recognized with.
    struct CSelection final : CUserGraphemesCallback {
        CSelection(CRecognizerSession& session, int paramsId);
        // The analyzer is older, and so has heard of the change already.
        void OnUserGraphemesChanged() override { params.alphabet = analyzer.ActiveGraphemes(); }

        const int paramsId;
        CContextAnalyzer& analyzer;
        CActiveParams params;
        CGraphemeWeightTable letterWeights;
        Vsk::CScopedCurrent<CActiveParams> currentParams{ params };
        Vsk::CScopedCurrent<CContextAnalyzer> currentAnalyzer{ analyzer };
        Vsk::CScopedCurrent<const CCellEnvironment> currentCells{ analyzer.ForCells() };
        Vsk::CScopedCurrent<const CGraphemeWeightTable> currentLetterWeights{ letterWeights };
        Vsk::CScopedCurrent<CRecognizerPatternsManager> currentPatterns;
        Vsk::CScopedCurrent<CLineKinds> currentLineKinds;
        Vsk::CScopedCurrent<ILineTeacher> currentTeacher;
        std::optional<Vsk::CScopedCurrent<CCache>> currentCache;
    };

    void PurgeUnused();
    void SelectParams(int paramsId, BlockKind kind, const CLanguageIdSet& languages);
    void SelectCache(bool isScratch);
    void PrepareTraining();

    const CRecognizerParams& GetParams(int paramsId) const override { return pools_.GetParams(paramsId); }
    const CContextAnalyzer& GetContextAnalyzer(int paramsId) const override
    {
        return pools_.GetContextAnalyzer(paramsId);
    }
    const CCache* GetCache(int paramsId) override { return pools_.GetCache(paramsId, false); }
    void SetupBlock(const CPageBlock& block, const CLanguageIdSet& languages) override;
    void SetupLanguages(const CLanguageIdSet& languages, bool isDetection) override;
    void KeepVariants(bool ofWords, bool ofCharacters) override;
    void UseScratchCaches(bool isOn) override;
    void ClearMorphologyWords() override { pools_.ClearMorphologyWords(); }

    CRecognizerPatternsManager patterns_;
    CLineKinds lineKinds_;
    CRecognizerParamsPool pools_;
    CXClassifier layerClassifier_;
    CTrainingManager training_;
    std::optional<CSelection> selection_;
};

} // namespace Kestrel
