/*
 * Reads the leading pieces in up to four attempts, which differ in the base lines marked for them,
 * and keeps one winner in best_. Within an attempt, pre-stage rules go first and may end it; then
 * come the slants, with the normal reading among them, and last the hypotheses that answer the
 * faults of a reading. Competing readings meet in Consider, which drops the loser. The methods
 * share step_.tried, which tells later ones what to leave out and is cleared for the next attempt,
 * whereas best_ lives on. TryFamily needs a reading in best_ or one passed in.
 */
#include "Hypotheses/Driver/FragmentRecognition.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/Comparison/HypothesisComparator.h"
#include "Hypotheses/Driver/Acceptance.h"
#include "Hypotheses/Driver/HypothesisLog.h"
#include "Hypotheses/Kinds/ItalicHypothesis.h"
#include "Hypotheses/Kinds/SlantEstimator.h"
#include "Hypotheses/Normal/NormalHypothesis.h"

namespace Kestrel {

namespace {

using Kind = HypothesisKind;
using Flag = RecognizerFlag;

// While this is off, neither ChooseFirstReading nor TryFamily makes a fax reading, even where
// Kind::Fax is among the kinds to try.
const Vsk::CCacheSetup<bool> UseFaxHypothesis("Kestrel\\Logs", "UseFaxHypothesis", false);

constexpr HypothesisKinds CjkKinds{ Kind::EuroInCjk, Kind::CjkItalic, Kind::CjkDark };
// Built by exclusion: a new kind counts as European unless it is also entered in CjkKinds.
constexpr HypothesisKinds EuropeanKinds = HypothesisKinds::FromWord(~0u).Without(CjkKinds);
constexpr HypothesisKinds NormalReadings{ Kind::Normal, Kind::SecondReading };
// The first attempt counts too, so at most three variations follow. That covers two pieces with
// two base lines each: 2 * 2 = 4 combinations.
constexpr int MaxAttempts = 4;
// Up to this many letters say little about their slant.
constexpr int MaxShortWordLength = 4;
// For so many steps after an italic word, another one comes as no surprise.
constexpr int ItalicMemory = 15;
// After more Gothic pieces in a row than this, the Gothic reading goes first.
constexpr int MinGothicRun = 2;

// So good that a second reading need not ask the contour patterns.
bool IsStrongWinner(const CReadingEstimate& reading)
{
    // Both limits must hold: 90 percent of confident cells with a minimum of 44 is not strong.
    return reading.ConfidentPercent() >= 70 && reading.confidenceMinimum >= 45;
}

// Good enough to go without a second reading, where speed counts.
bool IsPassable(const CReadingEstimate& reading)
{
    return reading.secondaryAverage >= 40 && reading.confirmationAverage != NotConfirmed && reading.geometryScore > 0;
}

// A leader is never read together with other pieces.
std::span<CFragmentImageInfo> SelectPieces(std::span<CFragmentImageInfo> pending)
{
    const auto leader = std::ranges::find_if(pending, [](const auto& piece) { return piece.Piece().isTrivial; });
    // A leader in front gives 0, raised to 1, so it is read alone; one at position 2 leaves the
    // two pieces before it; ten pieces without a leader are cut to MaxPieces. There must be at
    // least one piece, since first(1) of an empty span is undefined.
    return pending.first(std::clamp<std::size_t>(leader - pending.begin(), 1, CFragmentRecognition::MaxPieces));
}

FragmentFlags CompleteFragmentFlags(FragmentFlags flags, const CStep& step)
{
    using enum FragmentFlag;
    const bool isSecondReading = flags.HasAny({ SecondReading, Teaching }) || step.flags.Has(Flag::SecondReading);
    const bool isOnGrid = step.textType.HasAny({ TextType::Index, TextType::FixedPitch });
    if (!step.flags.Has(Flag::NoStructure))
        flags.Set(step.flags.Has(Flag::StructuralDifferencesOnly) ? UseStructuralDifferences : UseStructure);
    // Once there is a strong winner, a second reading of text off the grid goes without contours
    // but still checks every cell. Text on a grid gets both in any reading.
    return flags.Set(SecondReading, isSecondReading)
        .Set(SecondStage, step.flags.Has(Flag::SecondStage))
        .Set(UseContours, isOnGrid || (isSecondReading && !step.flags.Has(Flag::StrongWinner)))
        .Set(CheckEveryCell, isOnGrid || isSecondReading)
        .Set(TrustCache, step.flags.Has(Flag::TrustCache))
        .Set(StrictCuts, step.flags.Has(Flag::StrictCuts))
        .Set(RestrictOmnifont, step.flags.Has(Flag::RestrictOmnifont))
        .Set(RepeatCuts, step.flags.Has(Flag::RepeatCuts));
}

} // namespace

// The input of step_ is built from pieces_, so pieces_ has to stay declared before step_ in the
// class. Both refer to the caller's pieces, which must outlive this object.
CFragmentRecognition::CFragmentRecognition(std::span<CFragmentImageInfo> pieces, const CLeftContext& leftContext,
                                           const std::optional<CWordContext>& reference, RecognizerFlags flags)
    : pieces_(SelectPieces(pieces)), step_({ pieces_, leftContext, reference }, flags)
{
}

std::unique_ptr<CFragmentHypothesis> CFragmentRecognition::Recognize()
{
    RunAttempts();
    // Consider drops readings that cover nothing, so best_ is null here if no reading covered a
    // piece.
    VSK_ASSERT(best_ && best_->CoveredCount() >= 1);
    // These are the kinds of the last attempt, because each variation clears the set. The doubt
    // noted in outcome_ is gathered over all attempts.
    outcome_.tried = step_.tried;
    if (step_.filter.HasFilter())
        outcome_.filterMode = static_cast<int>(step_.filter.filter.operation);
    // Has to follow the lines above, which fill in what the winner is given to count.
    best_->CountFragment(outcome_);

    // A short word of unknown letters that might have been italic is easier once the page's fonts are known.
    const CReadingEstimate& estimate = best_->Estimate();
    // All conditions must hold: an upright, unscaled winner of four letters without a confident
    // cell is marked, one of five letters is not.
    if (step_.tried.Has(Kind::Italic) && estimate.letterCount <= MaxShortWordLength && estimate.confidentCells == 0
        && best_->PieceSlant() == 0 && best_->GetHorizontalScale() == 1)
        best_->MarkForSecondStage();
    return std::move(best_);
}

void CFragmentRecognition::RunAttempts()
{
    // NextVariation counts on from the marks it finds, so they must start all off. The
    // isFirstPiece mark is only ever raised here, which keeps one set earlier.
    for (CFragmentImageInfo& piece : pieces_) {
        piece.isOnSecondBaseLine = false;
        piece.isFirstPiece |= MayStandOnSecondBaseLine(piece);
    }
    // SelectPieces has left a leader by itself, so one normal reading settles the step and no kind
    // is marked as tried.
    if (pieces_.front().Piece().isTrivial) {
        Consider(ReadNormally({}));
        return;
    }
    if (CurrentParams().isTraining && !step_.flags.Has(Flag::NoTraining)) {
        RunTrainingAttempt();
        return;
    }
    TryHypotheses(GetKindsToTry());
    const bool triesBaseLines = step_.flags.Has(Flag::FullReading) && !step_.flags.Has(Flag::NormalOnly);
    // NextVariation comes last in the condition because it changes the marks. With two movable
    // pieces the attempts use off-off, on-off, off-on and on-on, and then the count stops the
    // loop.
    for (int attempts = 1; triesBaseLines && attempts < MaxAttempts && NextVariation(); ++attempts) {
        // The kinds may be made again for the new base lines, while best_ stays, so the attempts
        // compete with each other.
        step_.tried = {};
        TryHypotheses(GetKindsToTry());
    }
}

// A piece that nothing confirms is shown to the person who teaches, as it stands.
void CFragmentRecognition::RunTrainingAttempt()
{
    TryHypotheses(NormalReadings | Kind::Underline);
    // The teaching reading replaces the winner without a comparison, since Consider could keep the
    // unconfirmed one. ReadNormally cuts it down to the first piece.
    if (BestHas(EstimateFlag::Unconfirmed) && !step_.tried.Has(Kind::Underline))
        best_ = ReadNormally(FragmentFlag::Teaching);
}

HypothesisKinds CFragmentRecognition::GetKindsToTry() const
{
    constexpr HypothesisKinds ForSpecialText =
        NormalReadings | HypothesisKinds{ Kind::Underline, Kind::Fax, Kind::MorphoFilter };
    constexpr HypothesisKinds ForCjk =
        NormalReadings | CjkKinds
        | HypothesisKinds{ Kind::LighterBinarization, Kind::Underline, Kind::ExtendedContrast, Kind::MorphoFilter };
    if (step_.flags.Has(Flag::NormalOnly))
        return { Kind::Normal, Kind::Fax };
    // However it is printed: without a reading of their own, the European words of such a line become ideographs.
    const auto isCjk = [](const CFragmentImageInfo& piece) { return piece.line->IsCjkLine(); };
    // One such piece decides for the whole step. The order of the tests matters: NormalOnly
    // overrides this one, and this one overrides the text type.
    if (std::ranges::any_of(pieces_, isCjk))
        return ForCjk;
    if (step_.textType.Has(TextType::Printer))
        return ForSpecialText | Kind::Matrix;
    return step_.textType.HasAny(SpecialTextTypes) ? ForSpecialText : EuropeanKinds;
}

// Only until a letter has shown where the base line is.
bool CFragmentRecognition::MayStandOnSecondBaseLine(const CFragmentImageInfo& piece) const
{
    // Where the two base lines coincide, a second attempt would only repeat the first.
    const CBaseLines& baseLines = piece.line->BaseLines();
    return baseLines.first != baseLines.second
           && (piece.index == 0 || (piece.index == 1 && step_.input.leftContext.position.baseX < 0));
}

// Counts through the combinations like a binary number.
bool CFragmentRecognition::NextVariation()
{
    // The first piece is the lowest digit. A piece that may not move stays off and passes the
    // carry on. After the last combination all marks are off again and the result is false.
    for (CFragmentImageInfo& piece : pieces_) {
        piece.isOnSecondBaseLine = !piece.isOnSecondBaseLine && MayStandOnSecondBaseLine(piece);
        if (piece.isOnSecondBaseLine)
            return true;
    }
    return false;
}

void CFragmentRecognition::TryHypotheses(HypothesisKinds kinds)
{
    if (TryPreStages(kinds))
        return;
    CSlantSearch search;
    if (kinds.Has(Kind::Italic) && !step_.flags.Has(Flag::NoItalic))
        TrySlants(search, kinds);
    // After a long run of upright text, even a convincing italic word is checked against an upright reading.
    const bool isSurelyItalic = search.isSettled && best_ && step_.input.leftContext.stepsSinceSlant <= ItalicMemory;
    // A candidate slant of 0 makes TrySlants do the normal reading itself, and it must not be done
    // twice. An italic word that is settled 15 steps after the last slant skips it; at 16 steps it
    // does not.
    if (!isSurelyItalic && !step_.tried.HasAny(NormalReadings))
        TryNormal(search, 0, kinds);
    CHypothesisPtr none;
    // With no newcomer, the family is built on best_. It is forced, so that the last resorts get
    // their turn even when no fault calls for a family. If a family has already been completed in
    // this attempt, the call returns at once, except in the second stage.
    TryFamily(none, true, search.isSettled ? kinds.Without(Kind::SecondReading) : kinds);
}

bool CFragmentRecognition::TryPreStages(HypothesisKinds kinds)
{
    for (const PreStageRule rule : GetPreStageRules()) {
        bool isConvincing = false;
        // All hypotheses of a rule are run, even after a convincing one; it is the later rules
        // that are left out. A hypothesis may convince and still lose to the winner of an earlier
        // attempt.
        for (std::unique_ptr<CComplexHypothesis>& hypothesis : rule(step_, kinds)) {
            hypothesis->Recognize();
            if (hypothesis->CoveredCount() > 0) {
                isConvincing |= hypothesis->IsConvincing();
                step_.tried |= hypothesis->Kind();
                Consider(std::move(hypothesis));
            }
        }
        if (isConvincing)
            return true;
    }
    return false;
}

void CFragmentRecognition::TrySlants(CSlantSearch& search, HypothesisKinds kinds)
{
    const CSlantEstimate estimate = EstimateSlant(pieces_.front(), step_.input.leftContext);
    search.measured = estimate.measured;
    for (int rank = 0; rank < std::ssize(estimate.candidates); ++rank) {
        const Vsk::rational slant = estimate.candidates[rank];
        // Upright shapes leave the two likeliest candidates and drop later positive slants. The
        // loop goes on past a dropped one, because the upright candidate may still follow.
        const bool isSkipped = slant > 0 && search.isLimited && rank >= 2;
        const bool isFound = slant == 0 ? TryNormal(search, rank, kinds) : !isSkipped && TryItalic(slant, search, rank);
        if (isFound || (step_.flags.Has(Flag::FewSlants) && rank >= 1))
            break;
    }
    TryRefinedItalic(search);
}

FragmentFlags CFragmentRecognition::ChooseFirstReading(HypothesisKinds kinds)
{
    const CLeftContext& context = step_.input.leftContext;
    // The second stage starts with the second reading in place of the normal one. TryFamily makes
    // an exception for this stage, or the mark set here would keep it from running.
    if (step_.flags.Has(Flag::SecondStage) && !step_.flags.Has(Flag::NormalOnly)
        && !step_.textType.HasAny(SpecialTextTypes)) {
        step_.tried |= Kind::SecondReading;
        return FragmentFlag::SecondReading;
    }
    // A fax or Gothic reading chosen below stands in for the normal one, so Normal is marked as
    // well and TryHypotheses does not read again.
    step_.tried |= Kind::Normal;
    if (UseFaxHypothesis.Get() && kinds.Has(Kind::Fax) && KeepsWinning(context.fax)) {
        step_.tried |= Kind::Fax;
        return FragmentFlag::Fax;
    }
    // The run may be that of a block before this one.
    if (kinds.Has(Kind::Gothic) && context.gothicRun > MinGothicRun
        && step_.FirstLine().flags.Has(LineFlag::MayBeGothic)) {
        step_.tried |= Kind::Gothic;
        return FragmentFlag::Gothic;
    }
    return {};
}

bool CFragmentRecognition::TryNormal(CSlantSearch& search, int rank, HypothesisKinds kinds)
{
    CHypothesisPtr reading = ReadNormally(ChooseFirstReading(kinds));
    const ItalicClass shapes = reading->Estimate().counters.Class();
    // Upright shapes overrule a slant that an italic reading had settled, and the reading goes on
    // to be judged. Italic shapes, or undecided ones once the slant is settled, only let it
    // compete, and the search for a slant continues.
    if (shapes == ItalicClass::Upright) {
        search.isSettled = false;
        search.isLimited = true;
    } else if (shapes == ItalicClass::Italic || search.isSettled) {
        Consider(std::move(reading));
        return false;
    }
    const CAcceptance acceptance = JudgeReading(*reading, search.measured, rank == 0);
    // After true the reading has been handed over and is null, so the winner is judged in its
    // place. After false it is intact and still has to be considered below.
    if (TryFamily(reading, acceptance.isKnownFont, kinds))
        return JudgeReading(*best_, search.measured, rank == 0).isAccepted;
    Consider(std::move(reading));
    return acceptance.isAccepted;
}

bool CFragmentRecognition::TryItalic(Vsk::rational slant, CSlantSearch& search, int rank)
{
    step_.tried |= Kind::Italic;
    CHypothesisPtr reading =
        std::make_unique<CItalicHypothesis>(step_.input, step_.flags.Without(Flag::TopLevel), slant);
    reading->Recognize();
    const ItalicClass shapes = reading->Estimate().counters.Class();
    CAcceptance acceptance;
    // While the search is limited, a later candidate is not judged and can only lift the limit, by
    // showing italic shapes. The likeliest candidate is not judged either if its shapes are
    // upright.
    if (rank > 0 && search.isLimited) {
        search.isLimited = shapes != ItalicClass::Italic;
    } else if (rank > 0 || shapes != ItalicClass::Upright) {
        acceptance = JudgeReading(*reading, search.measured, rank == 0);
        search.isSettled |= acceptance.settlesSlant || (rank == 0 && shapes == ItalicClass::Italic);
    }
    Consider(std::move(reading));
    return acceptance.isAccepted;
}

void CFragmentRecognition::TryRefinedItalic(CSlantSearch& search)
{
    // Only a doubtful italic winner is read again, at the slant it won with; no new slant is
    // tried.
    if (!best_ || best_->Kind() != Kind::Italic || !BestHas(EstimateFlag::Suspicious)
        || step_.flags.Has(Flag::NoSecondReading))
        return;
    CHypothesisPtr reading =
        std::make_unique<CItalicHypothesis>(step_.input, step_.flags | Flag::SecondReading, best_->GetSlant());
    reading->Recognize();
    search.isSettled |= JudgeReading(*reading, search.measured, true).settlesSlant;
    Consider(std::move(reading));
}

// Tries the kinds that the faults of a reading call for. That reading is the newcomer, which has not been considered
// yet, or else the best. False, with the newcomer untouched, when there is nothing to try and no reason to go on.
bool CFragmentRecognition::TryFamily(CHypothesisPtr& newcomer, bool isForced, HypothesisKinds kinds)
{
    // The mark means that the faults of this attempt have been answered.
    if (step_.tried.Has(Kind::SecondReading) && !step_.flags.Has(Flag::SecondStage))
        return false;
    const CFragmentHypothesis& base = newcomer ? *newcomer : *best_;
    CFamily family = CreateFamily(step_, base, best_.get(), kinds);
    if (family.members.empty() && !family.split && !isForced)
        return false;
    // Must be worked out before the newcomer is handed over: Consider may destroy it, or the old
    // best, and base would then refer to a dead object.
    const bool splitSuffices =
        family.split && (family.kinds.Has(Kind::SuperThin) || !base.Estimate().Has(EstimateFlag::HasNoiseBetweenWords));
    const bool isReadThoroughly = step_.flags.Has(Flag::SecondStage) && !step_.textType.HasAny(SpecialTextTypes);
    if (newcomer)
        Consider(std::move(newcomer));
    // The fault is looked up in the current winner before each member, so a cure by one member
    // saves the later ones that wait for the same fault.
    for (CFamilyMember& member : family.members)
        if (member.onlyWhileBestHas.IsEmpty() || BestHas(member.onlyWhileBestHas))
            RunAndConsider(std::move(member.hypothesis));
    // Leaves SecondReading unmarked, so the forced call at the end of the attempt may still build
    // a family on the new winner.
    if (!family.members.empty() && !BestHas({ EstimateFlag::Suspicious, EstimateFlag::WorthSplitting }))
        return true;
    if (family.split && BestHas(EstimateFlag::WorthSplitting))
        RunAndConsider(std::move(family.split));
    if (kinds.Has(Kind::Fax) && UseFaxHypothesis.Get())
        TryFax();
    if (kinds.Has(Kind::SecondReading) && !splitSuffices && !isReadThoroughly)
        TrySecondReading();
    for (CHypothesisPtr& hypothesis : CreateLastResorts(step_, kinds))
        RunAndConsider(std::move(hypothesis));
    // Even if there was none: the faults of this attempt have been answered, and no further family is made.
    step_.tried |= Kind::SecondReading;
    return true;
}

// Reads with the patterns of faxes, or without them once they have become the first choice.
void CFragmentRecognition::TryFax()
{
    constexpr int FairOmnifontConfidence = 35;
    constexpr int PoorGeometry = -15;
    constexpr int HopelessGeometry = -50;
    const CHypothesisRecord record = step_.input.leftContext.fax;
    const CReadingEstimate& best = best_->Estimate();
    const bool isWellRead = best.secondaryAverage > FairOmnifontConfidence;
    CHypothesisPtr reading;
    // The first reading has then used the fax patterns already, so what remains to try is a
    // reading without them, and only for a poor result.
    if (KeepsWinning(record)) {
        reading = isWellRead ? nullptr : ReadNormally({});
    } else if (!step_.textType.HasAny(SpecialTextTypes | TextTypes{ TextType::Fax, TextType::Italic })) {
        // With the counts swapped, the same test asks whether faxes keep losing: 2 wins and 6
        // losses pass, as 6 > 5 and 6 >= 3 * 2. A fax reading then needs both low confidence and
        // hopeless geometry; otherwise either low confidence or poor geometry is enough.
        const bool keepsLosing = KeepsWinning({ record.losses, record.wins });
        if (keepsLosing ? !isWellRead && best.geometryScore <= HopelessGeometry
                        : !isWellRead || best.geometryScore <= PoorGeometry) {
            reading = ReadNormally({ FragmentFlag::Fax, FragmentFlag::SecondReading });
            step_.tried |= Kind::Fax;
        }
    }
    if (reading) {
        outcome_.isDoubtful |= reading->Estimate().Has(EstimateFlag::Suspicious);
        Consider(std::move(reading));
    }
}

void CFragmentRecognition::TrySecondReading()
{
    if (step_.tried.Has(Kind::SecondReading) || step_.flags.HasAny({ Flag::NoFamily, Flag::NoSecondReading })
        || !BestHas(EstimateFlag::Suspicious))
        return;
    // Where more than a fifth of the pieces stay doubtful after it, the second reading is not worth its time.
    const CLeftContext& context = step_.input.leftContext;
    // The 5 added allows one doubtful piece from the start: with none read, 1 passes as 5 <= 5.
    // With 20 read, 5 pass as 25 <= 25, but 6 do not. Fixed pitch goes on regardless of this
    // result.
    const bool paysOff = !step_.textType.Has(TextType::Index) && 5 * context.doubtfulPieces <= context.piecesRead + 5;
    if ((!paysOff && !step_.textType.Has(TextType::FixedPitch))
        || (IsPassable(best_->Estimate()) && step_.flags.Has(Flag::RareSecondReading)))
        return;
    const bool isNormal = best_->Kind() == Kind::Normal;
    // A normal winner is passed on as the source of the new reading; a winner of another kind
    // gives none.
    CHypothesisPtr reading = ReadNormally(FragmentFlag::SecondReading, isNormal ? best_->Readings().front() : nullptr);
    // Noted before the reading is handed over, and whether or not it wins.
    outcome_.isDoubtful |= reading->Estimate().Has(EstimateFlag::Suspicious);
    Consider(std::move(reading));
}

// Marks nothing as tried and leaves best_ alone; both are up to the caller.
CFragmentRecognition::CHypothesisPtr CFragmentRecognition::ReadNormally(FragmentFlags flags,
                                                                        const CNormalHypothesis* source) const
{
    CHypothesisInput input = step_.input;
    if (flags.Has(FragmentFlag::Teaching))
        input.pieces = input.pieces.first(1);
    CHypothesisPtr reading = std::make_unique<CNormalHypothesis>(input, CompleteFragmentFlags(flags, step_), source);
    reading->Recognize();
    return reading;
}

void CFragmentRecognition::RunAndConsider(CHypothesisPtr hypothesis)
{
    // Marked even if the hypothesis turns out to cover nothing, unlike in TryPreStages.
    step_.tried |= hypothesis->Kind();
    hypothesis->Recognize();
    Consider(std::move(hypothesis));
}

void CFragmentRecognition::Consider(CHypothesisPtr hypothesis)
{
    if (hypothesis->CoveredCount() == 0)
        return;
    // No lead means there was nothing to compare with, and the newcomer wins. A lead of 0 keeps
    // the earlier reading, so the order of trying decides ties.
    const std::optional<int> lead = best_ ? std::optional(CompareHypotheses(*hypothesis, *best_)) : std::nullopt;
    LogHypothesis(*hypothesis, lead);
    if (lead && *lead <= 0)
        return;
    best_ = std::move(hypothesis);
    // Not taken back when a weaker reading wins later, so it also holds for the attempts that
    // follow.
    if (IsStrongWinner(best_->Estimate()))
        step_.flags.Set(Flag::StrongWinner);
}

} // namespace Kestrel
