// One step of a text recognizer: reads the first waiting pieces under competing hypotheses and returns the winner.
// Clean text gets one normal reading; the other kinds are made only when a reading gives reason to.
#pragma once

#include "Hypotheses/ComplexHypothesis.h"
#include "Hypotheses/Driver/CreationRules.h"

namespace Kestrel {

class CFragmentRecognition {
public:
    static constexpr int MaxPieces = 3;

    // It changes on which base line the pieces are marked to stand.
    CFragmentRecognition(std::span<CFragmentImageInfo> pieces, const CLeftContext& leftContext,
                         const std::optional<CWordContext>& reference, RecognizerFlags flags);

    // Called once. The winner covers at least one piece.
    std::unique_ptr<CFragmentHypothesis> Recognize();

private:
    using CHypothesisPtr = std::unique_ptr<CFragmentHypothesis>;

    // What the readings of one attempt have shown about the slant.
    struct CSlantSearch {
        Vsk::rational measured;
        // The text is italic, so no upright reading is needed.
        bool isSettled = false;
        // The letters have upright shapes, so only the likeliest slants are worth a try.
        bool isLimited = false;
    };

    void RunAttempts();
    void RunTrainingAttempt();
    HypothesisKinds GetKindsToTry() const;
    bool MayStandOnSecondBaseLine(const CFragmentImageInfo& piece) const;
    bool NextVariation();

    void TryHypotheses(HypothesisKinds kinds);
    bool TryPreStages(HypothesisKinds kinds);
    void TrySlants(CSlantSearch& search, HypothesisKinds kinds);
    bool TryNormal(CSlantSearch& search, int rank, HypothesisKinds kinds);
    bool TryItalic(Vsk::rational slant, CSlantSearch& search, int rank);
    void TryRefinedItalic(CSlantSearch& search);
    bool TryFamily(CHypothesisPtr& newcomer, bool isForced, HypothesisKinds kinds);
    void TryFax();
    void TrySecondReading();

    FragmentFlags ChooseFirstReading(HypothesisKinds kinds);
    CHypothesisPtr ReadNormally(FragmentFlags flags, const CNormalHypothesis* source = nullptr) const;
    void RunAndConsider(CHypothesisPtr hypothesis);
    void Consider(CHypothesisPtr hypothesis);
    bool BestHas(EstimateFlags flags) const { return best_->Estimate().flags.HasAny(flags); }

    std::span<CFragmentImageInfo> pieces_;
    CStep step_;
    CHypothesisPtr best_;
    CStepOutcome outcome_;
};

} // namespace Kestrel
