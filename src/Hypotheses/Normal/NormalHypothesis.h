// The plain reading of a run of pieces: it has them cut and recognized, builds the graph of candidate words over their
// cuts, chooses a path of words and carries the left context along it. Every other hypothesis consists of these.
#pragma once

#include "Context/Models/WordGraph/WordGLDGenerator.h"
#include "Hypotheses/FragmentHypothesis.h"

namespace Kestrel {

class CWordSplitter;

class CNormalHypothesis final : public CFragmentHypothesis, public CWordGraph {
public:
    // `source` is an earlier reading of the same pieces whose cells need not be read again; it may be null, and need
    // only last until this one has been recognized.
    CNormalHypothesis(const CHypothesisInput& input, FragmentFlags flags, const CNormalHypothesis* source = nullptr);
    ~CNormalHypothesis() override;

    HypothesisKind Kind() const override { return HypothesisKind::Normal; }
    void Recognize() override;
    void CountFragment(const CStepOutcome& outcome) override;
    void MarkForSecondStage() override { isSecondStageCandidate_ = true; }
    std::vector<const CNormalHypothesis*> Readings() const override { return { this }; }

    FragmentFlags Flags() const { return flags_; }
    bool IsSecondStageCandidate() const { return isSecondStageCandidate_; }
    // One for each piece, in the order in which they were read. Those without a graph hold no text.
    const std::vector<std::unique_ptr<CLineFragment>>& Fragments() const { return fragments_; }
    // The chosen path.
    std::span<CContextFragment* const> Words() const { return words_; }
    // Frees the words, the cells and the pieces; the estimate and the left contexts stay.
    void ReleaseGraphs();

    CContextAnalyzer& Analyzer() const override { return analyzer_; }
    std::span<CImageSplitter* const> Cuts() const override { return cuts_; }
    const CLineFragment& FirstFragment() const override { return *fragments_.front(); }
    const CLineFragment& LastFragment() const override { return *fragments_[coveredCount - 1]; }
    Vsk::rational LineSlant() const override { return PieceSlant(); }
    int SpaceThreshold() const override { return spaceThreshold_; }
    const CImageSplitter* FindNextWordStart(const CImageSplitter& cut) const override;
    // For scripts without spaces: the dictionary word that starts at a cut, or null.
    const CSegmentedWord* FindWordStart(int cut) const;

private:
    friend class CWordSplitter;

    void ReadPieces();
    void AppendFragment(CLineFragment& fragment);
    void RefineSpaceThresholds(CLineFragment& fragment) const;
    void SegmentUnspacedText();
    void ChoosePath();
    void AdvanceLeftContext();

    void FillEstimate();

    CContextAnalyzer& analyzer_;
    FragmentFlags flags_;
    const CNormalHypothesis* source_;
    std::vector<std::unique_ptr<CLineFragment>> fragments_;
    std::vector<CImageSplitter*> cuts_;
    std::vector<CContextFragment*> words_;
    std::vector<CSegmentedWord> unspacedWords_;
    int spaceThreshold_ = 0;
    int builtWordCount_ = 0;
    // What looked like a hyphenated word was not found in a dictionary.
    bool hasFailedJoin_ = false;
    bool isSecondStageCandidate_ = false;
};

} // namespace Kestrel
