// Reads the doubtful words of a page once more after its last block, when the user patterns have learnt the page's
// own font, and replaces them in the text where the new reading is better.
#pragma once

#include "Hypotheses/TextRecognizer.h"

namespace Kestrel {

class CSecondStageRecognizer final : public CTextRecognizer {
public:
    // `mainContext` is that of the main recognizer, which outlives this one.
    CSecondStageRecognizer(ITextWriter& writer, const CLeftContext& mainContext);
    ~CSecondStageRecognizer() override;

    // Keeps the reading for later, unless there are too many already or it cannot be repeated.
    void AddCandidate(std::unique_ptr<CNormalHypothesis> reading, WrittenWordsId words, RecognizerFlags flags);
    // On a good page only the first few candidates are read.
    void Run(bool isGoodPage);

    // Both count candidates.
    int GetFinishedWork() const { return finishedWork_ + runWork_; }
    int GetRemainingWork() const;

    void SaveState() override;
    void RestoreState() override;
    void Reset() override;

private:
    struct CCandidate;

    bool AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner) override;
    std::optional<CWordContext> GetReference() const override;
    void PrepareCandidate(int index);
    void TurnTo(const CLine& line);
    void ApplyReadings(CReadingList readings, int candidateCount);

    ITextWriter& writer_;
    const CLeftContext& mainContext_;
    std::vector<CCandidate> candidates_;
    std::vector<CCandidate> savedCandidates_;
    // The candidate that the next winner begins with.
    int current_ = 0;
    // That the session is set up for.
    std::optional<int> currentBlock_;
    int finishedWork_ = 0;
    int runWork_ = 0;
    bool isGoodPage_ = false;
};

} // namespace Kestrel
