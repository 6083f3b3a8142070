// Everything that must be current for lines to be cut and read, without a session or a page around them.
#pragma once

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/TextRecognizer.h"
#include "Patterns/RecognizerPatternsManager.h"
#include "Rendering/RenderedText.h"

#include <functional>

namespace Kestrel {

// The faces that the patterns were not made from.
inline constexpr const char* UnseenFaces[] = { "PTF55F.ttf",          "GentiumBookPlus-Regular.ttf",
                                               "Caladea-Regular.ttf", "Yrsa-Regular.ttf",
                                               "PTS55F.ttf",          "Lato-Regular.ttf" };

struct CTestLine {
    explicit CTestLine(std::u32string_view text, const std::string& face = UnseenFaces[0],
                       const CTypesetting& typesetting = {}, const CDegradation& degradation = {}, int number = 1);
    // For an image that was changed after it was rendered.
    CTestLine(const CRenderedText& text, int number = 1, int block = 0);

    CRenderedLine truth;
    Vsk::CPtr<CLine> line;
};

class CLineReader final : private IPageContext {
public:
    // Prints a word with a fault whose strength is about 1.
    using Printer = std::function<Vsk::CPtr<CLine>(std::u32string_view word, float fault)>;

    explicit CLineReader(std::string_view languages = "English");

    // The graphs of all the pieces.
    std::vector<std::unique_ptr<CLineFragment>> Split(const Vsk::CPtr<CLine>& line, FragmentFlags flags = {});
    // The hypothesis that wins the first piece.
    std::unique_ptr<CFragmentHypothesis> ReadFirstPiece(const Vsk::CPtr<CLine>& line, const CLeftContext& context = {});
    // Whether a hypothesis of that kind wins it, and with the right text.
    bool IsWonBy(HypothesisKind kind, const Vsk::CPtr<CLine>& line, std::u32string_view text);
    // A special hypothesis gets its turn only where the normal one stumbles, and where that is changes with the
    // patterns. So this tries a few words and strengths.
    bool WinsSomeWord(HypothesisKind kind, const Printer& print);
    // UTF-8, with a line break wherever a reading ends on another line than the one before it.
    std::string Read(std::span<const CTestLine> lines);
    std::string Read(const CTestLine& line) { return Read({ &line, 1 }); }

    CContextAnalyzer& Analyzer() override { return analyzer_; }

    std::function<void()> onSecondStage = [] {};
    // When the second stage comes to another block.
    std::function<void(int blockNumber)> onBlock = [](int) {};

private:
    void ActivateBlockLanguages(int /*blockNumber*/) override {}
    void ActivateLanguages(const CLanguageIdSet& /*languages*/) override {}
    bool KeepsAlternatives() const override { return false; }
    Vsk::rational& LinePitch() override { return linePitch_; }
    void OnLineRecognition(const CLine& /*line*/) override {}
    void OnHypothesis(const CNormalHypothesis& /*reading*/) override {}
    void PrepareSecondStage() override { onSecondStage(); }
    void SetupBlock(int blockNumber) override
    {
        currentBlock_ = blockNumber;
        onBlock(blockNumber);
    }
    bool ReportSecondStageProgress(const CLine& /*line*/) override { return true; }

    CActiveParams params_;
    Vsk::CScopedCurrent<CActiveParams> paramsScope_{ params_ };
    CRecognizerPatternsManager patterns_;
    Vsk::CScopedCurrent<CRecognizerPatternsManager> patternsScope_{ patterns_ };
    CContextAnalyzer analyzer_;
    Vsk::CScopedCurrent<CContextAnalyzer> analyzerScope_{ analyzer_ };
    Vsk::CScopedCurrent<const CCellEnvironment> cellsScope_{ analyzer_.ForCells() };
    Vsk::CScopedCurrent<IPageContext> pageScope_{ *this };
    Vsk::rational linePitch_ = -1;
    int currentBlock_ = 0;
};

// The first alternative of every letter, in UTF-8, with spaces between the words.
std::string TextOf(std::span<const CContextFragment* const> words);

} // namespace Kestrel
