#include "Hypotheses/Driver/CreationRules.h"

#include "Hypotheses/Kinds/DiffHeightHypothesis.h"
#include "Hypotheses/Kinds/MultiFragmentHypothesis.h"
#include "Hypotheses/Kinds/StretchHypothesis.h"
#include "Hypotheses/Kinds/StrokeHypotheses.h"
#include "Hypotheses/Kinds/TextTypeHypothesis.h"

namespace Kestrel {

namespace {

using enum EstimateFlag;
using Kind = HypothesisKind;
using Flag = RecognizerFlag;

class CFamilyBuilder {
public:
    CFamilyBuilder(const CStep& step, const CFragmentHypothesis& base, const CFragmentHypothesis* best,
                   HypothesisKinds kinds)
        : step_(step),
          base_(base),
          best_(best != nullptr ? *best : base),
          allowed_(kinds.Without(step.tried)),
          isBaseNormal_(base.Kind() == Kind::Normal),
          mayChangeInk_(isBaseNormal_ || !kinds.Has(Kind::SecondReading))
    {
    }

    CFamily Build()
    {
        if (step_.flags.Has(Flag::NoFamily)) {
            return {};
        }
        AddSplit();
        if (mayChangeInk_) {
            AddSuperBold();
            AddSuperThin();
        }
        AddStretch();
        if (mayChangeInk_) {
            AddDiffHeight();
        }
        AddTextType(Kind::OcrA, LineFlag::MayBeOcrA, DigitMix);
        AddTextType(Kind::Gothic, LineFlag::MayBeGothic, MayBeGothic);
        return std::move(family_);
    }

private:
    bool Allows(Kind kind, RecognizerFlags needed, RecognizerFlags barred) const
    {
        return allowed_.Has(kind) && step_.flags.HasAll(needed) && !step_.flags.HasAny(barred);
    }
    // The base must have the fault, and the best so far must not be free of all doubt.
    bool HasFault(EstimateFlags ofBase, EstimateFlags ofBest) const
    {
        return base_.Estimate().flags.HasAny(ofBase) && (&best_ == &base_ || best_.Estimate().flags.HasAny(ofBest));
    }
    RecognizerFlags NestedFlags() const { return step_.flags.Without({ Flag::FullReading, Flag::TopLevel }); }

    template <class THypothesis, class... TArguments>
    CFamilyMember& Add(RecognizerFlags flags, TArguments... arguments)
    {
        auto hypothesis = std::make_unique<THypothesis>(step_.input, flags, arguments...);
        family_.kinds |= hypothesis->Kind();
        return family_.members.emplace_back(CFamilyMember{ std::move(hypothesis) });
    }

    void AddSplit()
    {
        if (Allows(Kind::MultiFragment, Flag::FullReading, Flag::NoMultiFragment)
            && (isBaseNormal_ || base_.Kind() == Kind::Italic)
            && HasFault(WorthSplitting, { Suspicious, WorthSplitting })) {
            family_.split =
                std::make_unique<CMultiFragmentHypothesis>(step_.input, step_.flags.Without(Flag::FullReading), base_);
        }
    }

    bool AllowsStrokeChange(Kind kind) const
    {
        return Allows(kind, {}, { Flag::InMorphoFilter, Flag::NoStrokeChange })
               && !(step_.tried | family_.kinds).Has(Kind::MorphoFilter);
    }

    void AddSuperBold()
    {
        if (AllowsStrokeChange(Kind::SuperBold) && HasFault(LooksTooBold, { Suspicious, LooksTooBold })) {
            Add<CSuperBoldHypothesis>(NestedFlags());
        }
    }

    void AddSuperThin()
    {
        const CReadingEstimate& best = best_.Estimate();
        const bool isShortAndRight =
            best.letterCount <= 2 && best.confirmationAverage == 2 && !step_.input.leftContext.superThinWonLast;
        if (AllowsStrokeChange(Kind::SuperThin) && !step_.flags.Has(Flag::InExtendedContrast)
            && HasFault(LooksTooThin, LooksTooThin) && !isShortAndRight) {
            Add<CSuperThinHypothesis>(best.cellCount >= 6 ? NestedFlags() | Flag::FewSlants : NestedFlags());
        }
    }

    void AddStretch()
    {
        if (!isBaseNormal_ || step_.flags.HasAny({ Flag::NoStretch, Flag::SecondStage })
            || !HasFault(Suspicious, Suspicious)) {
            return;
        }
        const auto narrow =
            allowed_.Has(Kind::NarrowText) ? FindNarrowTextFactor(base_, step_.input.pieces) : std::nullopt;
        const auto wide = allowed_.Has(Kind::WideText) ? FindWideTextFactor(base_) : std::nullopt;
        // Narrow letters far apart are neither.
        if (narrow.has_value() != wide.has_value()) {
            Add<CStretchHypothesis>(step_.flags | Flag::InStretch, narrow ? *narrow : *wide);
        }
    }

    void AddDiffHeight()
    {
        const CReadingEstimate& base = base_.Estimate();
        if (Allows(Kind::DiffHeight, Flag::FullReading, { Flag::InDiffHeight, Flag::SecondStage })
            && best_.Estimate().Has(Suspicious) && (base.confidenceAverage < 55 || base.confirmationAverage <= 0)) {
            if (const std::optional<int> height = FindDifferentHeight(base_)) {
                Add<CDiffHeightHypothesis>(step_.flags.Without(Flag::FullReading) | Flag::InDiffHeight, *height);
            }
        }
    }

    void AddTextType(Kind kind, LineFlag candidate, EstimateFlag fault)
    {
        if (Allows(kind, Flag::FullReading, {}) && isBaseNormal_ && step_.FirstLine().flags.Has(candidate)
            && HasFault(fault, fault)) {
            Add<CTextTypeHypothesis>(NestedFlags(), kind).onlyWhileBestHas = fault;
        }
    }

    const CStep& step_;
    const CFragmentHypothesis& base_;
    const CFragmentHypothesis& best_;
    HypothesisKinds allowed_;
    bool isBaseNormal_;
    // The base is a plain reading, or the best that the text will get.
    bool mayChangeInk_;
    CFamily family_;
};

} // namespace

CStep::CStep(const CHypothesisInput& stepInput, RecognizerFlags stepFlags)
    : input(stepInput), flags(stepFlags), textType(FirstLine().textType)
{
    for (const CFragmentImageInfo& piece : input.pieces) {
        textType |= piece.line->Params().textType & TextType::FixedPitch;
    }
}

std::span<const PreStageRule> GetPreStageRules()
{
    return {};
}

CFamily CreateFamily(const CStep& step, const CFragmentHypothesis& base, const CFragmentHypothesis* best,
                     HypothesisKinds kinds)
{
    return CFamilyBuilder(step, base, best, kinds).Build();
}

std::vector<std::unique_ptr<CFragmentHypothesis>> CreateLastResorts(const CStep& /*step*/, HypothesisKinds /*kinds*/)
{
    return {};
}

} // namespace Kestrel
