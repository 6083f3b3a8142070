// One way of reading one to three consecutive pieces of text: as they are, or after their images have been changed.
// Hypotheses over the same pieces compete by their estimates and their words.
#pragma once

#include "Context/Fragments/ContextFragment.h"
#include "Hypotheses/PageContext.h"
#include "Hypotheses/ReadingEstimate.h"
#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

// Also the bits of the sets of kinds that an attempt may try and has tried.
enum class HypothesisKind : std::uint32_t {
    Normal = 0x1,
    SecondReading = 0x2, // a normal hypothesis that tries every cut
    Italic = 0x4,
    SuperBold = 0x8,
    SuperThin = 0x10,
    MultiFragment = 0x20,
    Matrix = 0x40,
    OcrA = 0x100,
    LighterBinarization = 0x200,
    DarkerBinarization = 0x400,
    Underline = 0x800,
    NarrowText = 0x1000, // the two stretch hypotheses
    WideText = 0x2000,
    ExtendedContrast = 0x8000,
    Fax = 0x10000,
    Gothic = 0x20000,
    DiffHeight = 0x40000,
    MorphoFilter = 0x80000,
    CjkDark = 0x100000,
    EuroInCjk = 0x200000,
    CjkItalic = 0x400000,
};
using HypothesisKinds = Vsk::CFlags<HypothesisKind>;

// What every hypothesis starts from. The pieces need only last until the hypothesis has been recognized.
struct CHypothesisInput {
    std::span<const CFragmentImageInfo> pieces;
    const CLeftContext& leftContext;
    // The context that a repeated reading is to assume.
    std::optional<CWordContext> reference;
};

// What the step that a hypothesis won has tried.
struct CStepOutcome {
    HypothesisKinds tried;
    // Even a second reading left doubts.
    bool isDoubtful = false;
    std::optional<int> filterMode;
};

class CFragmentHypothesis {
public:
    virtual ~CFragmentHypothesis() = default;
    CFragmentHypothesis(const CFragmentHypothesis&) = delete;
    CFragmentHypothesis& operator=(const CFragmentHypothesis&) = delete;

    virtual HypothesisKind Kind() const = 0;
    // Reads the pieces and fills the estimate. Called once; an override calls its base.
    virtual void Recognize();
    // The winner of a step notes in its left context how the kinds fared.
    virtual void CountFragment(const CStepOutcome& outcome);

    // The slant and the stretch that the hypothesis has taken out of its pieces.
    virtual Vsk::rational GetSlant() const { return {}; }
    virtual Vsk::rational GetHorizontalScale() const { return lineScale_; }
    virtual void MarkForSecondStage() = 0;
    // The plain readings that it consists of.
    virtual std::vector<const CNormalHypothesis*> Readings() const = 0;
    // The words of all of them, in order.
    std::vector<const CContextFragment*> CollectWords() const;
    // Whether the user patterns that have read some word are all italic, or all upright.
    bool HasUniformWord() const;

    int OfferedCount() const { return static_cast<int>(pieces_.size()); }
    // How many of the pieces, from the first, it has read; 0 when it does not apply to them.
    int CoveredCount() const { return coveredCount; }
    const CReadingEstimate& Estimate() const { return estimate; }
    // By how much its letters are worse than those of the text before it.
    int QualityShortfall() const { return initialLeftContext_.MeanQuality() - estimate.confidenceAverage; }
    // As it is after the reading, and as it was before.
    const CLeftContext& LeftContext() const { return leftContext; }
    const CLeftContext& InitialLeftContext() const { return initialLeftContext_; }
    bool IsRightToLeft() const { return isRightToLeft_; }
    // Some piece was read on the second base line of its line.
    bool IsVariation() const { return isVariation_; }
    // Of the line that the pieces came from.
    Vsk::rational PieceSlant() const { return lineSlant_; }
    // The context that it assumes, when the text is read a second time.
    const std::optional<CWordContext>& Reference() const { return reference_; }

protected:
    explicit CFragmentHypothesis(const CHypothesisInput& input);

    std::span<const CFragmentImageInfo> Pieces() const { return pieces_; }

    CLeftContext leftContext;
    CReadingEstimate estimate;
    int coveredCount = 0;

private:
    std::span<const CFragmentImageInfo> pieces_;
    CLeftContext initialLeftContext_;
    std::optional<CWordContext> reference_;
    Vsk::rational lineSlant_;
    Vsk::rational lineScale_;
    bool isRightToLeft_;
    bool isVariation_;
};

// Takes a winner apart into its plain readings.
CReadingList TakeReadings(std::unique_ptr<CFragmentHypothesis> winner);

} // namespace Kestrel
