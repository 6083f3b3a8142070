/*
 * Chooses which further hypotheses are worth trying on the same pieces, from the faults of a base
 * reading and of the best reading so far. A CStep gathers the input, the flags, the text type and
 * a filter choice. CreateFamily hands it to a builder that runs through the kinds in a fixed
 * order, where earlier additions can rule out later ones. Flags passed to the new hypotheses limit
 * what may be tried inside them. CreateLastResorts works apart from this, from the flags and the
 * line alone, without any reading to judge.
 */
#include "Hypotheses/Driver/CreationRules.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Hypotheses/Kinds/BinarHypothesis.h"
#include "Hypotheses/Kinds/DiffHeightHypothesis.h"
#include "Hypotheses/Kinds/ExtendedContrastHypothesis.h"
#include "Hypotheses/Kinds/MatrixHypothesis.h"
#include "Hypotheses/Kinds/MorphoFilterHypothesis.h"
#include "Hypotheses/Kinds/MultiFragmentHypothesis.h"
#include "Hypotheses/Kinds/StretchHypothesis.h"
#include "Hypotheses/Kinds/StrokeHypotheses.h"
#include "Hypotheses/Kinds/TextTypeHypothesis.h"

namespace Kestrel {

namespace {

using enum EstimateFlag;
using Kind = HypothesisKind;
using Flag = RecognizerFlag;

// A reading that is only partly confirmed gets the bold level of a strong contrast more readily than others.
constexpr CGeometryLimits StrongContrastGeometryLimits{ 0, 10, -5 };
// Thickening a piece of this many cells is costly, so only the likeliest slants are tried on it.
constexpr int ManyCells = 6;

bool IsShortAndConfirmed(const CReadingEstimate& reading)
{
    return reading.letterCount <= 2 && reading.IsFullyConfirmed();
}

bool KeepsLosing(const CHypothesisRecord& filter)
{
    // With 11 losses, two wins still count as losing, since 4 * 2 is at most 11, but three wins do
    // not. Up to ten losses prove nothing.
    return filter.losses > 10 && filter.losses >= 4 * filter.wins;
}

// The line's own choice holds for its pieces, unless it has none or their image has been changed since.
CFilterChoice ChoosePieceFilter(const CFragmentImageInfo& piece, RecognizerFlags flags)
{
    const CLine& line = *piece.line;
    if (line.TopLevelImage() && !flags.HasAny({ Flag::InUnderline, Flag::InStretch })) {
        const CFilterChoice& ofLine = line.TopLevelImage()->GetFilterChoice(line.Params().binarizationLevel);
        // A decision against any filter is kept as well. A chosen filter is fitted again, because
        // the piece's image may call for another size than the whole line's.
        if (ofLine.state != FilterState::Undecided)
            return ofLine.HasFilter() ? RefitFilterSize(ofLine, piece.image, line.XHeight()) : ofLine;
    }
    return ChooseFilter(piece.image, line.XHeight());
}

// A filter that keeps winning on this page goes first, and one that keeps losing only helps with doubtful pieces.
CFilterChoice SelectFilter(const CHypothesisInput& input, RecognizerFlags flags)
{
    // An empty choice keeps AddMorphoFilter from adding anything. The pieces must not be empty, as
    // the first one decides for all of them.
    if (!flags.Has(Flag::FullReading) || flags.Has(Flag::InMorphoFilter) || input.pieces.front().Piece().isTrivial)
        return {};
    CFilterChoice choice = ChoosePieceFilter(input.pieces.front(), flags);
    if (choice.HasFilter()) {
        const int mode = static_cast<int>(choice.filter.operation);
        // Losing is tested first, so it prevails over a proven mode. Only the state changes; the
        // filter itself stays as chosen.
        if (KeepsLosing(input.leftContext.filters.at(mode)))
            choice.state = FilterState::OnDoubt;
        else if (input.leftContext.IsFilterModeProven(mode))
            choice.state = FilterState::First;
    }
    return choice;
}

class CFamilyBuilder {
public:
    // Without a best reading, best_ refers to the base and hasBest_ keeps the two cases apart.
    // Kinds already tried in this step are taken out once, here.
    CFamilyBuilder(const CStep& step, const CFragmentHypothesis& base, const CFragmentHypothesis* best,
                   HypothesisKinds kinds)
        : step_(step),
          base_(base),
          best_(best != nullptr ? *best : base),
          hasBest_(best != nullptr),
          allowed_(kinds.Without(step.tried)),
          isBaseNormal_(base.Kind() == Kind::Normal),
          mayChangeInk_(isBaseNormal_ || !kinds.Has(Kind::SecondReading))
    {
    }

    CFamily Build()
    {
        if (step_.flags.Has(Flag::NoFamily))
            return {};
        // The order of these calls matters: the test for extended contrast looks at the split,
        // stroke changes look at whether a morpho filter was added, and the bold level of strong
        // contrast looks at what the stroke changes tried.
        AddSplit();
        AddMorphoFilter();
        // Enhancing the contrast of a gray image takes the place of the other ways to change the strokes.
        const bool extendsContrast = mayChangeInk_ && WantsExtendedContrast();
        if (mayChangeInk_)
            AddStrokeChanges(extendsContrast);
        AddStretch();
        if (extendsContrast)
            AddExtendedContrast();
        if (mayChangeInk_) {
            AddBoldLevelOfStrongContrast();
            AddDiffHeight();
        }
        AddTextType(Kind::OcrA, LineFlag::MayBeOcrA, DigitMix);
        AddTextType(Kind::Gothic, LineFlag::MayBeGothic, MayBeGothic);
        // The family is moved out, so a builder can be used for one Build.
        return std::move(family_);
    }

private:
    bool Allows(Kind kind, RecognizerFlags needed, RecognizerFlags barred) const
    {
        // Kinds that need tests of their own on the flags ask allowed_ directly instead.
        return allowed_.Has(kind) && step_.flags.HasAll(needed) && !step_.flags.HasAny(barred);
    }
    // The base must have the fault, and the best so far must not be free of all doubt.
    bool HasFault(EstimateFlags ofBase, EstimateFlags ofBest) const
    {
        return base_.Estimate().flags.HasAny(ofBase) && BestHas(ofBest);
    }
    bool HasStrokeFault() const
    {
        // A base that looks too thin still counts when the best is merely Suspicious, but not when
        // the best has none of the three flags.
        return HasFault({ LooksTooBold, LooksTooThin }, { Suspicious, LooksTooBold, LooksTooThin });
    }
    // In gray print the threshold may be what is wrong, whatever the strokes look like.
    bool MayNeedLessInk() const { return HasFault({ HasGrayImage, LooksTooBold }, { Suspicious, LooksTooBold }); }
    // With no best reading to compare with, the fault of the base is enough.
    bool BestHas(EstimateFlags faults) const { return !hasBest_ || best_.Estimate().flags.HasAny(faults); }
    // Without FullReading, a step gets no filter, split, different height, text type or last
    // resort, which keeps nested readings from branching out again.
    RecognizerFlags NestedFlags() const { return step_.flags.Without({ Flag::FullReading, Flag::TopLevel }); }

    template <class THypothesis, class... TArguments>
    CFamilyMember& Add(RecognizerFlags flags, TArguments... arguments)
    {
        auto hypothesis = std::make_unique<THypothesis>(step_.input, flags, arguments...);
        // Recorded at once, because AllowsStrokeChange asks which kinds the family already has.
        family_.kinds |= hypothesis->Kind();
        return family_.members.emplace_back(CFamilyMember{ std::move(hypothesis) });
    }

    void AddSplit()
    {
        if (Allows(Kind::MultiFragment, Flag::FullReading, Flag::NoMultiFragment)
            && (isBaseNormal_ || base_.Kind() == Kind::Italic)
            && HasFault(WorthSplitting, { Suspicious, WorthSplitting })) {
            // The split is kept apart from the members and does not enter family_.kinds. Its flags
            // lack FullReading, which the test above requires, so they do not allow a split within
            // the split.
            family_.split =
                std::make_unique<CMultiFragmentHypothesis>(step_.input, step_.flags.Without(Flag::FullReading), base_);
        }
    }

    const CFragmentImageInfo& FirstPiece() const { return step_.input.pieces.front(); }

    void AddMorphoFilter()
    {
        if (Allows(Kind::MorphoFilter, {}, Flag::SecondStage) && step_.filter.HasFilter()
            && HasFault(Suspicious, Suspicious))
            Add<CMorphoFilterHypothesis>(step_.flags, step_.filter.filter);
    }

    // Reads family_.split, so AddSplit must have run. The base must be poor and the best
    // Suspicious; a confirmed reading of one or two letters is left alone even if its geometry is
    // poor.
    bool WantsExtendedContrast() const
    {
        const CReadingEstimate& base = base_.Estimate();
        return Allows(Kind::ExtendedContrast, {}, { Flag::InExtendedContrast, Flag::SecondStage, Flag::InMorphoFilter })
               && step_.textType.Has(TextType::CleanPaper) && !family_.split && !step_.tried.Has(Kind::Underline)
               && base.IsPoor(UsualGeometryLimits) && !IsShortAndConfirmed(base) && BestHas(Suspicious)
               && CanUseExtendedContrast(step_.input.pieces);
    }

    void AddExtendedContrast()
    {
        const RecognizerFlags flags = step_.flags.Without(Flag::FullReading) | Flag::InExtendedContrast;
        // Slanted readings are tried under the new contrast only if this step has tried Italic
        // already. InExtendedContrast bars a second round and also super thin.
        Add<CExtendedContrastHypothesis>(step_.tried.Has(Kind::Italic) ? flags : flags | Flag::NoItalic);
    }

    // Another binarization shows the strokes better than thinning or thickening them can, so it goes instead.
    void AddStrokeChanges(bool extendsContrast)
    {
        const bool mayRebinarize = !extendsContrast && !step_.flags.Has(Flag::NoBinarization);
        const RecognizerFlags flags = step_.flags.Without(Flag::TopLevel);
        // Thinning the strokes by super bold is considered only when the lighter level is not
        // tried, whether for lack of a fault or because ShouldTryBinarization refuses it.
        if (mayRebinarize && allowed_.Has(Kind::LighterBinarization) && MayNeedLessInk()
            && ShouldTryBinarization(FirstPiece(), ThinLevel)) {
            Add<CBinarHypothesis>(flags, ThinLevel);
            triesOtherLevel_ = true;
        } else if (!extendsContrast) {
            AddSuperBold();
        }

        const bool mayDarken = mayRebinarize && allowed_.Has(Kind::DarkerBinarization);
        // This level comes in addition to the bold one and not instead of it: allowed_ does not
        // change when a member is added, and triesOtherLevel_ is left unset. A family can thus
        // hold two members of the darker kind.
        if (mayDarken && step_.flags.Has(Flag::FullReading) && CurrentParams().languages.vietnamese
            && ShouldTrySecondPassLevel(FirstPiece(), best_))
            Add<CBinarHypothesis>(NestedFlags(), SecondPassLevel);
        if (mayDarken && HasStrokeFault() && ShouldTryBinarization(FirstPiece(), BoldLevel)) {
            Add<CBinarHypothesis>(flags, BoldLevel);
            triesOtherLevel_ = true;
        } else {
            AddSuperThin();
        }
    }

    void AddBoldLevelOfStrongContrast()
    {
        // A second chance for the bold level that AddStrokeChanges passed over, now judged by gray
        // contrast and by stricter demands on the base than a stroke fault alone.
        if (!triesOtherLevel_ && Allows(Kind::DarkerBinarization, {}, { Flag::SecondStage, Flag::NoBinarization })
            && HasStrokeFault() && base_.Estimate().IsPoor(StrongContrastGeometryLimits)
            && HasGrayContrast(FirstPiece()))
            Add<CBinarHypothesis>(step_.flags.Without(Flag::TopLevel), BoldLevel);
    }

    bool AllowsStrokeChange(Kind kind) const
    {
        // A morpho filter rules out stroke changes both when it was tried before and when this
        // family has just received one.
        return Allows(kind, {}, { Flag::InMorphoFilter, Flag::NoStrokeChange })
               && !(step_.tried | family_.kinds).Has(Kind::MorphoFilter);
    }

    void AddSuperBold()
    {
        if (AllowsStrokeChange(Kind::SuperBold) && HasFault(LooksTooBold, { Suspicious, LooksTooBold }))
            Add<CSuperBoldHypothesis>(NestedFlags());
    }

    void AddSuperThin()
    {
        const CReadingEstimate& best = best_.Estimate();
        // A best reading of two confirmed letters is left as it is, unless super thin won last,
        // which makes it likely to help here too. From six cells on this exception does not apply,
        // and the hypothesis is added with FewSlants.
        const bool isShortAndRight =
            best.cellCount < ManyCells && IsShortAndConfirmed(best) && !step_.input.leftContext.superThinWonLast;
        if (AllowsStrokeChange(Kind::SuperThin) && !step_.flags.Has(Flag::InExtendedContrast)
            && HasFault(LooksTooThin, LooksTooThin) && !isShortAndRight)
            Add<CSuperThinHypothesis>(best.cellCount >= ManyCells ? NestedFlags() | Flag::FewSlants : NestedFlags());
    }

    void AddStretch()
    {
        if (!isBaseNormal_ || step_.flags.HasAny({ Flag::NoStretch, Flag::SecondStage })
            || !HasFault(Suspicious, Suspicious))
            return;
        // Each factor is sought only if its kind is still allowed, and a kind that is not counts
        // as not found. A narrow factor alone gives one stretch, while both factors or neither
        // give none.
        const auto narrow =
            allowed_.Has(Kind::NarrowText) ? FindNarrowTextFactor(base_, step_.input.pieces) : std::nullopt;
        const auto wide = allowed_.Has(Kind::WideText) ? FindWideTextFactor(base_) : std::nullopt;
        // Narrow letters far apart are neither.
        if (narrow.has_value() != wide.has_value())
            Add<CStretchHypothesis>(step_.flags | Flag::InStretch, narrow ? *narrow : *wide);
    }

    void AddDiffHeight()
    {
        const CReadingEstimate& base = base_.Estimate();
        // Unlike the other kinds, this one needs no fault flag on the base: imperfect letters or a
        // lack of confirmation will do, as long as the best is doubtful.
        if (Allows(Kind::DiffHeight, Flag::FullReading, { Flag::InDiffHeight, Flag::SecondStage })
            && BestHas(Suspicious) && (!base.HasPerfectLetters() || base.confirmationAverage <= NotConfirmed)) {
            if (const std::optional<int> height = FindDifferentHeight(base_))
                Add<CDiffHeightHypothesis>(step_.flags.Without(Flag::FullReading) | Flag::InDiffHeight, *height);
        }
    }

    void AddTextType(Kind kind, LineFlag candidate, EstimateFlag fault)
    {
        // The line must be a candidate for the type, and base and best must both show the fault.
        // The same fault is stored with the member as the condition for trying it.
        if (Allows(kind, Flag::FullReading, {}) && isBaseNormal_ && step_.FirstLine().flags.Has(candidate)
            && HasFault(fault, fault))
            Add<CTextTypeHypothesis>(NestedFlags(), kind).onlyWhileBestHas = fault;
    }

    const CStep& step_;
    const CFragmentHypothesis& base_;
    const CFragmentHypothesis& best_;
    bool hasBest_;
    HypothesisKinds allowed_;
    // Must stay declared before mayChangeInk_, whose initializer reads it.
    bool isBaseNormal_;
    // The base is a plain reading, or the best that the text will get.
    bool mayChangeInk_;
    // Set by AddStrokeChanges for the thin and bold levels, and read by
    // AddBoldLevelOfStrongContrast.
    bool triesOtherLevel_ = false;
    CFamily family_;
};

} // namespace

// The text type and the filter are worked out from the input and the flags, so those two have to
// be initialized first.
CStep::CStep(const CHypothesisInput& stepInput, RecognizerFlags stepFlags)
    : input(stepInput), flags(stepFlags), textType(FirstLine().textType), filter(SelectFilter(input, flags))
{
    // The text type is that of the first line, except that fixed pitch on the line of any piece is
    // enough to set it for the whole step.
    for (const CFragmentImageInfo& piece : input.pieces)
        textType |= piece.line->Params().textType & TextType::FixedPitch;
}

CFamily CreateFamily(const CStep& step, const CFragmentHypothesis& base, const CFragmentHypothesis* best,
                     HypothesisKinds kinds)
{
    // The builder holds references to the step and the readings, so it lives no longer than this
    // call.
    return CFamilyBuilder(step, base, best, kinds).Build();
}

std::vector<std::unique_ptr<CFragmentHypothesis>> CreateLastResorts(const CStep& step, HypothesisKinds kinds)
{
    std::vector<std::unique_ptr<CFragmentHypothesis>> hypotheses;
    if (kinds.Has(Kind::Matrix) && step.flags.Has(Flag::FullReading)
        && step.FirstLine().flags.Has(LineFlag::MayBeMatrix)) {
        const RecognizerFlags flags = step.flags.Without({ Flag::FullReading, Flag::TopLevel });
        // Printer text goes straight to the joined dots; other text gets the dots as printed first
        // and the joined ones after them.
        if (!step.textType.Has(TextType::Printer))
            hypotheses.push_back(std::make_unique<CMatrixHypothesis>(step.input, flags, MatrixDots::AsPrinted));
        hypotheses.push_back(std::make_unique<CMatrixHypothesis>(step.input, flags, MatrixDots::Joined));
    }
    return hypotheses;
}

} // namespace Kestrel
