// The text recognizer of a page. It collects the winning readings line by line, has each finished line agreed on and
// corrected, hands its words to the text writer, and keeps the doubtful ones for the second stage.
#pragma once

#include "Hypotheses/SecondStageRecognizer.h"

namespace Kestrel {

// An IPageContext must be current during every call.
class CMainTextRecognizer final : public CTextRecognizer {
public:
    explicit CMainTextRecognizer(ITextWriter& writer, RecognizerFlags flags = {});
    ~CMainTextRecognizer() override;

    // Lines come in the order of their numbers. Their words are written when a later line has been read, or by
    // RecognizeFragments.
    bool Recognize(const Vsk::CPtr<CLine>& line, CLineJoins joins) override;
    void RecognizeFragments() override;
    // Call it once, after the last line.
    void RunSecondStage();

    void SaveState() override;
    void RestoreState() override;
    // Within a trial: starts afresh at a block that has this many lines of the page before it.
    void StartBlock(int linesBefore);

    // The percentage of the page's work that is done.
    int GetProgress(int pageLineCount) const;

private:
    struct CLineState {
        CReadingList readings;
        int lineNumber = 1;
        // Of the lowest letter quality in each reading written so far.
        int qualitySum = 0;
    };

    bool AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner) override;
    void FinishLine();
    bool IsWorthSecondStage(const CNormalHypothesis& reading) const;

    ITextWriter& writer_;
    CSecondStageRecognizer secondStage_;
    CLineState line_;
    CLineState savedLine_;
};

} // namespace Kestrel
