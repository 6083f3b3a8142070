// How a language processor reads one fragment.
#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Analyzer/QualityPredictor.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Dictionaries/ProhibitedWords.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/Generation/WordVariantGenerator.h"
#include "Context/Models/LetterMatching.h"
#include "Context/Models/Processors/LanguageProcessor.h"
#include "Context/Variants/ReadingLog.h"

namespace Kestrel {

namespace {

constexpr int WeakQuality = 35;
// Without a machine to guide the search, only letters below this are worth a wildcard.
constexpr int WildcardQuality = 40;
constexpr int ConfidentCacheQuality = 30;
constexpr int MaxFreeResults = 15;
constexpr int MachineAttemptsPerResult = 15;
constexpr int TrigramAttemptsPerResult = 5;
// So long a dictionary word does not come about by chance.
constexpr int ConvincingWordLength = 6;
constexpr int SuspiciousCutPenalty = 5;

// What a text must have shown before its words get a shorter search.
constexpr int EaseWordCount = 15;
constexpr int EaseLetterRun = 20;
constexpr int EaseOrdinalLimit = 5;
constexpr int EaseKnownCellPercent = 30;

// How far a reading may stay below the floor and still win when the readings are compared in detail.
int GetSlack(int letterCount)
{
    return ByLength({ 0, 5, 10, 12 }, letterCount) + 2 * std::max(letterCount - 3, 0);
}

int GetModelEstimate(const CModel& model, int letterCount, bool withoutDictionary)
{
    return BlendLengthWeight(model.GetLengthWeight(letterCount), letterCount,
                             model.GetConfidence(letterCount, withoutDictionary));
}

std::string_view GetName(ProcessorKind kind)
{
    constexpr std::string_view Names[] = { "words", "patterns", "numbers", "mixed words", "codes", "emergency" };
    return Names[static_cast<int>(kind) - static_cast<int>(ProcessorKind::Word)];
}

std::string_view GetName(GeneratorMode mode)
{
    return mode == GeneratorMode::Machine ? "by machine" : mode == GeneratorMode::Trigram ? "by trigrams" : "free";
}

int GetQuality(const CPathStep& step)
{
    return step.cell->result[step.variantIndex].quality;
}

void SortByScore(CVariantList& variants)
{
    variants.sort([](const CContextVariant& a, const CContextVariant& b) { return a.Score() > b.Score(); });
}

int CountSubstitutedCells(const CContextVariant& variant)
{
    int count = 0;
    const CImageRecognizer* lastCounted = nullptr;
    for (int i = 0; i < variant.LetterCount(); ++i) {
        if (variant.letters[i].cell != lastCounted && !variant.LetterCharactersAreTranslations(i)) {
            lastCounted = variant.letters[i].cell;
            ++count;
        }
    }
    return count;
}

} // namespace

// How many readings each pass is asked for.
struct CLanguageProcessor::CSearchBudget {
    int machine = 0;
    int trigram = 0;
    int free = 0;
};

bool CLanguageProcessor::UsesTrigrams() const
{
    return trigrams_ && !analyzer_.HasOption(ContextOption::NoTrigrams);
}

bool CLanguageProcessor::IsGuidedByMachine() const
{
    return isMachineGuided_ && !analyzer_.HasOption(ContextOption::NoMachineGuidance);
}

void CLanguageProcessor::AttachFragment(CContextFragment& fragment)
{
    VSK_ASSERT(!fragment_);
    fragment_ = &fragment;
    canUseDictionary_ = hasDictionaryWord_ = hasReliableFirstWord_ = isLaterPass_ = false;
    for (CModel* model : activeModels_) {
        model->Attach(fragment);
        canUseDictionary_ = canUseDictionary_ || model->UsesDictionary();
    }
    if (std::optional<CPredictedPath> path = PredictBestPath(fragment, graphemeAlphabets_)) {
        bestPath_ = std::move(path->steps);
        predictedQuality_ = path->quality;
    }
    // Draft print is so poor that its words have to be looked for with the dictionary in hand.
    if (fragment.LineFlags().Has(TextType::Printer) || IsGuidedByMachine())
        machineStart_ = CreateInitialMachineState();
}

void CLanguageProcessor::DetachFragment()
{
    for (CModel* model : activeModels_)
        model->Detach();
    fragment_ = nullptr;
    bestPath_.clear();
    predictedQuality_ = NoQuality;
    machineStart_ = {};
    results_.clear();
}

void CLanguageProcessor::ProcessFragment(CVariantList& result, int& qualityFloor)
{
    qualityFloor_ = qualityFloor;
    const int length = static_cast<int>(bestPath_.size());
    const bool isEmergency = stage_ == ProcessorStage::Emergency;
    if (bestPath_.empty() || (!isEmergency && !CanReachFloor(OptimisticEstimate(length) + predictedQuality_, length)))
        return;
    ReadBestPath();
    if (!isEmergency && !analyzer_.HasOption(ContextOption::BestPathOnly) && !hasReliableFirstWord_)
        SearchVariants();
    DropSuspiciousReadings(results_, kind_ == ProcessorKind::Word);
    HandOut(result);
    qualityFloor = qualityFloor_;
}

bool CLanguageProcessor::CanReachFloor(int estimate, int letterCount) const
{
    return estimate + GetSlack(letterCount) >= qualityFloor_;
}

int CLanguageProcessor::BestModelEstimate(int letterCount, bool withoutDictionary) const
{
    int best = std::numeric_limits<std::int16_t>::min();
    for (const CModel* model : activeModels_)
        best = std::max(best, GetModelEstimate(*model, letterCount, withoutDictionary));
    return best;
}

// The most that a reading can gain from its length.
int CLanguageProcessor::OptimisticEstimate(int letterCount) const
{
    return canUseDictionary_ && !isLaterPass_ ? ConfirmedLengthWeight(letterCount)
                                              : BestModelEstimate(letterCount, isLaterPass_);
}

std::optional<CContextVariant> CLanguageProcessor::CreateVariant(std::span<const CPathStep> path) const
{
    return CContextVariant::CreateFromCells(path, *translations_, analyzer_.TranslationUsage(), fragment_);
}

void CLanguageProcessor::ReadBestPath()
{
    isBestPathWeak_ =
        std::ranges::count_if(bestPath_, [](const CPathStep& step) { return GetQuality(step) < WeakQuality; }) >= 2;
    if (std::optional<CContextVariant> variant = CreateVariant(bestPath_)) {
        Offer(std::move(*variant), GeneratorMode::Free, 0);
        CollectModelVariants();
    }
}

CLanguageProcessor::CSearchBudget CLanguageProcessor::PlanSearch() const
{
    const bool isPrimary = stage_ == ProcessorStage::Main || stage_ == ProcessorStage::LanguageDetection;
    const bool hasMachine = !machineStart_.IsEmpty();
    const TextTypes textType = fragment_->LineFlags();
    if (analyzer_.HasOption(ContextOption::ShortSearch))
        return isPrimary ? CSearchBudget{ 0, UsesTrigrams() ? 15 : 0, 5 } : CSearchBudget{};

    if (canUseDictionary_ && (!isBestPathWeak_ || textType.Has(TextType::FixedPitch))) {
        CSearchBudget budget = !isPrimary   ? CSearchBudget{ 0, 0, 15 }
                               : hasMachine ? CSearchBudget{ 40, 10, 10 }
                                            : CSearchBudget{ 0, 30, 10 };
        if (IsTextReadWithEase())
            budget = { budget.machine / (textType.HasAny(SpecialTextTypes) ? 2 : 4), budget.trigram / 2,
                       budget.free / 2 };
        return budget;
    }
    if (hasMachine)
        return { 10, 10, 10 };
    if (UsesTrigrams())
        return { 0, 10, 10 };
    return { 0, 0, isPrimary ? 15 : 10 };
}

// The cache knows the font, and for some time the best path has nearly always been the right one.
bool CLanguageProcessor::IsTextReadWithEase() const
{
    if (fragment_->LineFlags().Has(TextType::FixedPitch) || isBestPathWeak_)
        return false;
    const auto knownCells = std::ranges::count_if(
        bestPath_, [](const CPathStep& step) { return step.cell->Summary().cacheQuality >= ConfidentCacheQuality; });
    const CLeftContext& context = fragment_->LeftContext();
    const bool isBestPathTrusted = context.wordCount > EaseWordCount && 2 * context.ordinalSum < context.wordCount
                                   && context.largestOrdinal < EaseOrdinalLimit && context.letterRun > EaseLetterRun;
    return isBestPathTrusted && 100 * knownCells / std::ssize(bestPath_) > EaseKnownCellPercent;
}

CWordVariantGenerator CLanguageProcessor::CreateGenerator(const Machines::CStateSet& machine,
                                                          bool prunesByMachine) const
{
    return { *fragment_,
             { graphemeAlphabets_, *translations_, *twins_, UsesTrigrams() ? trigrams_ : nullptr, machine,
               prunesByMachine } };
}

// What a pass does not use of its budget goes to the later ones.
void CLanguageProcessor::SearchVariants()
{
    CSearchBudget budget = PlanSearch();
    if (!UsesTrigrams())
        budget.free += std::exchange(budget.trigram, 0);
    if (budget.machine + budget.trigram + budget.free == 0)
        return;
    CPassBudget trigram{ budget.trigram, TrigramAttemptsPerResult * budget.trigram };
    CPassBudget free{ budget.free, budget.free };
    const auto grant = [](CPassBudget& pass, int extra) { pass = { pass.results + extra, pass.attempts + extra }; };
    CWordVariantGenerator generator = CreateGenerator(machineStart_, false);

    if (budget.machine > 0) {
        const int unused =
            budget.machine
            - RunPass(generator, GeneratorMode::Machine, { budget.machine, MachineAttemptsPerResult * budget.machine });
        CollectModelVariants();
        if (unused < budget.machine && hasDictionaryWord_)
            return;
        isLaterPass_ = true;
        if (UsesTrigrams()) {
            const int freeShare = unused * budget.free / (budget.free + budget.trigram);
            grant(free, freeShare);
            grant(trigram, unused - freeShare);
        }
    }
    if (trigram.results > 0) {
        grant(free, trigram.results - RunPass(generator, GeneratorMode::Trigram, trigram));
        isLaterPass_ = true;
    }
    RunPass(generator, GeneratorMode::Free, { std::min(free.results, MaxFreeResults), free.attempts });
    CollectModelVariants();
}

int CLanguageProcessor::RunPass(CWordVariantGenerator& generator, GeneratorMode mode, CPassBudget budget)
{
    generator.SetMode(mode);
    int count = 0;
    for (int attempt = 0; attempt < budget.attempts && count < budget.results && generator.HasMore(); ++attempt) {
        const std::span<const CPathStep> path = generator.GetNext();
        std::optional<CContextVariant> variant = path.empty() ? std::nullopt : CreateVariant(path);
        if (!variant)
            continue;
        const int length = std::max(variant->LetterCount(), static_cast<int>(bestPath_.size()));
        // Paths come best first, so none of the later ones can do better.
        if (!CanReachFloor(OptimisticEstimate(length) + variant->estimate, length))
            break;
        if (!isLaterPass_ && !CanReachFloor(BestModelEstimate(length, true) + variant->estimate, length))
            variant->flags.Set(ReadingFlag::NeedsDictionary);
        if (++count == 1 || variant->Has(ReadingFlag::AllFirstVariants))
            OfferWildcardVariants(path, mode, count);
        Offer(std::move(*variant), mode, count);
    }
    return count;
}

// Lets the dictionary fill in each doubtful letter of the path in turn.
void CLanguageProcessor::OfferWildcardVariants(std::span<const CPathStep> path, GeneratorMode mode, int ordinal)
{
    if (!canUseDictionary_ || !translations_->Graphemes().Has(UnknownGrid))
        return;
    for (size_t i = 0; i < path.size(); ++i) {
        const int wildcard = path[i].cell->result.FindGraphemeIndex(UnknownGrid);
        if (wildcard <= path[i].variantIndex || (!IsGuidedByMachine() && GetQuality(path[i]) >= WildcardQuality))
            continue;
        std::vector<CPathStep> copy(path.begin(), path.end());
        copy[i] = { path[i].cell, wildcard, UnknownGrid };
        if (std::optional<CContextVariant> variant = CreateVariant(copy)) {
            variant->flags.Set(ReadingFlag::NeedsDictionary);
            Offer(std::move(*variant), mode, ordinal);
        }
    }
}

void CLanguageProcessor::Offer(CContextVariant variant, GeneratorMode mode, int ordinal)
{
    const bool withoutDictionary = analyzer_.HasOption(ContextOption::NoDictionaries);
    variant.flags.Set(ReadingFlag::DictionaryDisabled, withoutDictionary);
    variant.ordinal = ordinal;
    variant.predictedQuality = predictedQuality_;
    LogOfferedPath(variant, GetName(kind_), ordinal == 0 ? "best" : GetName(mode));

    // The last model that wants the reading gets the original.
    const int length = variant.WordLength();
    CModel* waiting = nullptr;
    for (CModel* model : activeModels_) {
        if (stage_ != ProcessorStage::Emergency
            && !(CanReachFloor(GetModelEstimate(*model, length, withoutDictionary) + variant.estimate, length)
                 && model->AcceptsFragment(variant)))
            continue;
        if (waiting)
            waiting->GenerateVariants(variant);
        waiting = model;
    }
    if (waiting)
        waiting->GenerateVariants(std::move(variant));
}

void CLanguageProcessor::CollectModelVariants()
{
    CVariantList variants;
    for (CModel* model : activeModels_)
        model->CollectVariants(variants);
    if (variants.empty())
        return;
    SortByScore(variants);
    CVariantList prohibited;
    analyzer_.ProhibitedWords().RemoveMatches(variants, prohibited);

    const CRasterFragmentComparator comparator(*fragment_);
    for (CContextVariant& variant : variants) {
        if (variant.Has(ReadingFlag::Suspicious) || variant.unknownCount > 0
            || (variant.Score() <= qualityFloor_ && variant.ordinal != 0))
            continue;
        RaiseFloor(variant, comparator);
        if (variant.ordinal == 0 && !hasReliableFirstWord_)
            hasReliableFirstWord_ = IsReliableWord(variant);
    }
    results_.splice(results_.end(), variants);
}

void CLanguageProcessor::RaiseFloor(CContextVariant& variant, const CRasterFragmentComparator& comparator)
{
    comparator.CalculateBonus(variant);
    if (variant.Score() <= qualityFloor_ || variant.Has(ReadingFlag::MaybeProhibited))
        return;
    fragment_->ComputeGeometryEstimate(variant);
    const int score = variant.Score() + variant.geometryEstimate;
    if (score > qualityFloor_) {
        qualityFloor_ = score;
        hasDictionaryWord_ = hasDictionaryWord_ || variant.IsDictionaryWord();
    }
}

// Whether the best path spells a word so clearly that no other path is worth a look.
bool CLanguageProcessor::IsReliableWord(CContextVariant& variant) const
{
    const auto looksLikeTwoLetters = [](const CLetter& letter) { return letter.cell->Has(CellFlag::MergeRejected); };
    if (!variant.IsDictionaryWord() || variant.Has(ReadingFlag::CutToFirstCharacters)
        || !fragment_->IsCleanVariant(variant) || std::ranges::any_of(variant.letters, looksLikeTwoLetters))
        return false;
    const int substitutedCells = CountSubstitutedCells(variant);
    if (variant.builtLetterCount >= ConvincingWordLength && !variant.Offers(Unicode::NewLineSymbol))
        return substitutedCells < 2;
    return substitutedCells == 0 && !variant.Has(ReadingFlag::NearDoubtfulCut)
           && SumCutPenalties(variant, 0, variant.LetterCount()) < SuspiciousCutPenalty;
}

// Of the readings that no dictionary confirms, the best always goes out, and the others if they have a chance.
void CLanguageProcessor::HandOut(CVariantList& result)
{
    SortByScore(results_);
    const CRasterFragmentComparator comparator(*fragment_);
    const int length = static_cast<int>(bestPath_.size());
    bool hasUnconfirmed = false;
    KeepIf(results_, [&](CContextVariant& variant) {
        const bool mustCompete =
            hasUnconfirmed && !variant.IsDictionaryWord() && !variant.Has(ReadingFlag::AllFirstVariants);
        if (mustCompete && !CanReachFloor(variant.Score(), length))
            return false;
        comparator.CalculateBonus(variant);
        hasUnconfirmed = hasUnconfirmed || !variant.IsDictionaryWord();
        return !mustCompete || CanReachFloor(variant.Score(), length);
    });
    result.splice(result.end(), results_);
}

} // namespace Kestrel
