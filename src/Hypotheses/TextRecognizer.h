// Turns lines into a stream of winning hypotheses. It queues the pieces of each line, so that the last piece of one
// line and the first of the next can be read together as a hyphenated word, and carries the left context along.
#pragma once

#include "Hypotheses/FragmentHypothesis.h"
#include "Hypotheses/RecognizerFlags.h"

namespace Kestrel {

class CTextRecognizer {
public:
    virtual ~CTextRecognizer() = default;
    CTextRecognizer(const CTextRecognizer&) = delete;
    CTextRecognizer& operator=(const CTextRecognizer&) = delete;

    // Reads what need not wait for the next line. False when AddHypothesis has asked to stop.
    virtual bool Recognize(const Vsk::CPtr<CLine>& line, CLineJoins joins);
    // Reads everything that is still waiting.
    virtual void RecognizeFragments();

    // These two bracket a trial: whatever is read in between leaves no trace.
    virtual void SaveState();
    virtual void RestoreState();
    virtual void Reset();

    RecognizerFlags Flags() const { return flags_; }
    // The pieces that wait are read under the old flags first.
    void SetFlags(RecognizerFlags flags);
    const CLeftContext& LeftContext() const { return state_.leftContext; }

protected:
    explicit CTextRecognizer(RecognizerFlags flags, const CLeftContext& leftContext = {});

    // Receives the winner of each step; false drops the pieces that are waiting.
    virtual bool AddHypothesis(std::unique_ptr<CFragmentHypothesis> winner) = 0;
    // The context that the readings are to assume, when the text is read a second time.
    virtual std::optional<CWordContext> GetReference() const { return {}; }
    void SetLeftContext(const CLeftContext& leftContext) { state_.leftContext = leftContext; }

private:
    struct CState {
        CLeftContext leftContext;
        std::vector<CFragmentImageInfo> pending;
        // Right-to-left text: the pieces of the last line, held back until the next line comes.
        std::vector<CFragmentImageInfo> deferred;
    };

    bool RecognizeLeftToRight(const Vsk::CPtr<CLine>& line, CLineJoins joins);
    bool RecognizeRightToLeft(const Vsk::CPtr<CLine>& line, CLineJoins joins);
    bool MayJoinPending(const CFragmentImageInfo& piece) const;
    bool RecognizePending();
    bool RecognizeStep();

    RecognizerFlags flags_;
    CState state_;
    std::optional<CState> savedState_;
};

// Makes the languages of a line's block the active ones for a scope, for the words as well as for the cells.
class CBlockLanguagesScope {
public:
    explicit CBlockLanguagesScope(const CLine& line);
    // After a failure the languages stay as they are.
    ~CBlockLanguagesScope() noexcept(false);
    CBlockLanguagesScope(const CBlockLanguagesScope&) = delete;
    CBlockLanguagesScope& operator=(const CBlockLanguagesScope&) = delete;

private:
    CLanguageIdSet outerLanguages_;
    int exceptionsAtStart_;
};

} // namespace Kestrel
