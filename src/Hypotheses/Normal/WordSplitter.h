// A vertex of the word graph: a cut at which a word may start. Building a word is costly, so it tries its candidate
// words within a budget, and keeps the best way on from itself to the end of the pieces.
#pragma once

#include "Context/Fragments/ContextFragment.h"

namespace Kestrel {

class CNormalHypothesis;

class CWordSplitter final : public CWordVertex {
public:
    // A sequence of words from a vertex to the end. Lengths are those of the words proper, without punctuation.
    struct CContinuation {
        // Null at the end itself.
        CContextFragment* word = nullptr;
        int letters = 0;
        // In the words that are convincing as they stand.
        int joinableLetters = 0;
        int joinableWords = 0;
        // All its words are convincing.
        bool isAllJoinable = false;
        // That of its last word with a clear one.
        ItalicClass italicClass = ItalicClass::Mixed;
        bool mixesItalicAndUpright = false;
        // Letters that contradict the slant of their own word.
        int slantConflicts = 0;
    };

    CWordSplitter(CNormalHypothesis& hypothesis, int cutIndex, bool isGlued = false);

    CArcRange<CContextFragment> Words() const { return ArcsAs<CContextFragment>(); }
    // Nothing while no way on has been found.
    const std::optional<CContinuation>& Best() const { return best_; }
    CContextFragment* BestWord() const { return best_ ? best_->word : nullptr; }
    bool StartsUnspacedWord() const;
    // A convincing word starts or ends here.
    bool BordersJoinableWord() const { return endsJoinableWord_ || joinRun_ > 0; }
    // For the first vertex: whether the words of the best way say more than the widths of the gaps do.
    bool CheckBestPath() const;

    static CWordSplitter& Of(CGLDVertex& vertex) { return static_cast<CWordSplitter&>(vertex); }

private:
    void OnStart() override;
    void BuildArcs() override;
    bool AcceptArc(CGLDArc& arc) override;
    void OnArcDeveloped(CGLDArc& arc) override;
    int DevelopArcs() override;

    enum class WordEnd { None, Space, HeldSpace, Unspaced };

    WordEnd ClassifyWordEnd(int endCut) const;
    void AddWord(int endCut, WordEnd kind);
    bool IsBestForced() const { return BestWord()->flags.Has(WordFlag::Forced); }
    bool IsSplitPoint(int cut) const;
    bool ShouldBuildWord(const CWordSplitter& end) const;
    bool FitsBudget(const CWordSplitter& end) const;
    bool LeadsByPunctuationTo(const CWordSplitter& end) const;
    bool SpansWideSpace(const CWordSplitter& end) const;
    CContinuation Prepend(CContextFragment& word) const;

    CNormalHypothesis& hypothesis_;
    std::optional<CContinuation> best_;
    int builtWords_ = 0;
    // The most letters that convincing words reach from here without a break.
    int joinRun_ = 0;
    bool endsJoinableWord_ = false;
    // Some word from here is followed by a convincing one.
    bool leadsToJoinRun_ = false;
    // A convincing word of several letters reaches from here to a space.
    bool hasLongJoin_ = false;
};

} // namespace Kestrel
