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

// Two letters of the best path below this make the whole path count as weak.
constexpr int WeakQuality = 35;
// Without a machine to guide the search, only letters below this are worth a wildcard.
constexpr int WildcardQuality = 40;
// From this cache quality on, a cell counts as known when the ease of a text is judged.
constexpr int ConfidentCacheQuality = 30;
constexpr int MaxFreeResults = 15;
// Attempts exceed results because paths that give no variant use up an attempt as well.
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
    // The second part starts with the fourth letter: it adds nothing for three letters, 2 for four
    // and 8 for seven, so long words get more room to catch up.
    return ByLength({ 0, 5, 10, 12 }, letterCount) + 2 * std::max(letterCount - 3, 0);
}

int GetModelEstimate(const CModel& model, int letterCount, bool withoutDictionary)
{
    // The weight that the model gives to the length is blended with its confidence, which depends
    // on whether a dictionary may still confirm the reading.
    return BlendLengthWeight(model.GetLengthWeight(letterCount), letterCount,
                             model.GetConfidence(letterCount, withoutDictionary));
}

std::string_view GetName(ProcessorKind kind)
{
    // In the order of ProcessorKind, counted from Word. A kind added there needs its name at the
    // same place here, or the index runs past the end.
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

// Counts cells and not letters: if one cell yields two letters in a row that are both substituted,
// it counts once.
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
    // A pass whose share is zero is left out, and if all three are zero there is no search beyond
    // the best path.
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

// Starts the work on one fragment, and DetachFragment has to end it before the next one comes. If
// no path can be predicted, bestPath stays empty and ProcessFragment does nothing. An empty
// machineStart later tells PlanSearch that there is no machine pass.
void CLanguageProcessor::AttachFragment(CContextFragment& fragment)
{
    VSK_ASSERT(!work_);
    CFragmentWork& work = work_.emplace(fragment);
    for (CModel* model : activeModels_) {
        model->Attach(fragment);
        work.canUseDictionary = work.canUseDictionary || model->UsesDictionary();
    }
    if (std::optional<CPredictedPath> path = PredictBestPath(fragment, graphemeAlphabets_)) {
        work.bestPath = std::move(path->steps);
        work.predictedQuality = path->quality;
    }
    // Draft print is so poor that its words have to be looked for with the dictionary in hand.
    if (fragment.LineFlags().Has(TextType::Printer) || IsGuidedByMachine())
        work.machineStart = CreateInitialMachineState();
}

void CLanguageProcessor::DetachFragment()
{
    for (CModel* model : activeModels_)
        model->Detach();
    work_.reset();
}

// qualityFloor goes in as the score to beat and comes out raised if a reading here did better.
// When even the optimistic estimate cannot reach it, both arguments stay as they were. The
// emergency stage skips this test and reads only the best path, so that a fragment is not left
// without a reading merely for a low score.
void CLanguageProcessor::ProcessFragment(CVariantList& result, int& qualityFloor)
{
    work_->qualityFloor = qualityFloor;
    const int length = static_cast<int>(work_->bestPath.size());
    const bool isEmergency = stage_ == ProcessorStage::Emergency;
    if (work_->bestPath.empty()
        || (!isEmergency && !CanReachFloor(OptimisticEstimate(length) + work_->predictedQuality, length)))
        return;
    // Comes before the search because it raises the floor, which cuts the search short, and may
    // find a word so reliable that no search is needed.
    ReadBestPath();
    if (!isEmergency && !analyzer_.HasOption(ContextOption::BestPathOnly) && !work_->hasReliableFirstWord)
        SearchVariants();
    DropSuspiciousReadings(work_->results, kind_ == ProcessorKind::Word);
    HandOut(result);
    qualityFloor = work_->qualityFloor;
}

bool CLanguageProcessor::CanReachFloor(int estimate, int letterCount) const
{
    return estimate + GetSlack(letterCount) >= work_->qualityFloor;
}

int CLanguageProcessor::BestModelEstimate(int letterCount, bool withoutDictionary) const
{
    // The start value is far from the smallest int, so a caller can add a negative estimate to it
    // without overflow even when there are no active models.
    int best = std::numeric_limits<std::int16_t>::min();
    for (const CModel* model : activeModels_)
        best = std::max(best, GetModelEstimate(*model, letterCount, withoutDictionary));
    return best;
}

// The most that a reading can gain from its length.
int CLanguageProcessor::OptimisticEstimate(int letterCount) const
{
    // The first pass may hope for the weight of a confirmed word. Later passes may not, which
    // lowers the estimate and ends them sooner.
    return work_->canUseDictionary && !work_->isLaterPass ? ConfirmedLengthWeight(letterCount)
                                                          : BestModelEstimate(letterCount, work_->isLaterPass);
}

std::optional<CContextVariant> CLanguageProcessor::CreateVariant(std::span<const CPathStep> path) const
{
    return CContextVariant::CreateFromCells(path, *translations_, analyzer_.TranslationUsage(), &work_->fragment);
}

void CLanguageProcessor::ReadBestPath()
{
    // Qualities of 30, 34 and 80 make a weak path, while 30, 80 and 80 do not.
    work_->isBestPathWeak =
        std::ranges::count_if(work_->bestPath, [](const CPathStep& step) { return GetQuality(step) < WeakQuality; })
        >= 2;
    if (std::optional<CContextVariant> variant = CreateVariant(work_->bestPath)) {
        // The ordinal 0 is kept for the best path. CollectModelVariants recognizes it by this and
        // considers it even when its score is below the floor.
        Offer(std::move(*variant), GeneratorMode::Free, 0);
        CollectModelVariants();
    }
}

// Shares out the search by stage, dictionary and quality of the best path. With a dictionary and a
// machine the main stages get 40, 10 and 10, and a text read with ease gets 10, 5 and 5, or 20, 5
// and 5 for special text types. Other stages get no machine or trigram pass in this branch. A weak
// path gets the smaller budgets below unless the text has a fixed pitch.
CLanguageProcessor::CSearchBudget CLanguageProcessor::PlanSearch() const
{
    const bool isPrimary = stage_ == ProcessorStage::Main || stage_ == ProcessorStage::LanguageDetection;
    const bool hasMachine = !work_->machineStart.IsEmpty();
    const TextTypes textType = work_->fragment.LineFlags();
    if (analyzer_.HasOption(ContextOption::ShortSearch))
        return isPrimary ? CSearchBudget{ 0, UsesTrigrams() ? 15 : 0, 5 } : CSearchBudget{};

    if (work_->canUseDictionary && (!work_->isBestPathWeak || textType.Has(TextType::FixedPitch))) {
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
    if (work_->fragment.LineFlags().Has(TextType::FixedPitch) || work_->isBestPathWeak)
        return false;
    const auto knownCells = std::ranges::count_if(work_->bestPath, [](const CPathStep& step) {
        return step.cell->Summary().cacheQuality >= ConfidentCacheQuality;
    });
    const CLeftContext& context = work_->fragment.LeftContext();
    // On average the winning ordinal must stay below one half: for 20 words a sum of 9 passes and
    // 10 does not. The largest ordinal is limited as well, so that one word found far down the
    // list is enough to bring back the full search.
    const bool isBestPathTrusted = context.wordCount > EaseWordCount && 2 * context.ordinalSum < context.wordCount
                                   && context.largestOrdinal < EaseOrdinalLimit && context.letterRun > EaseLetterRun;
    // The percentage is rounded down and has to exceed the limit, so 3 known cells out of 10 are
    // too few and 4 are enough. The path cannot be empty here, because ProcessFragment has
    // returned by then.
    return isBestPathTrusted && 100 * knownCells / std::ssize(work_->bestPath) > EaseKnownCellPercent;
}

CWordVariantGenerator CLanguageProcessor::CreateGenerator(const Machines::CStateSet& machine,
                                                          bool prunesByMachine) const
{
    return { work_->fragment,
             { graphemeAlphabets_, *translations_, *twins_, UsesTrigrams() ? trigrams_ : nullptr, machine,
               prunesByMachine } };
}

// What a pass does not use of its budget goes to the later ones.
void CLanguageProcessor::SearchVariants()
{
    CSearchBudget budget = PlanSearch();
    // Has to happen before the pass budgets are made from these numbers, or the trigram share
    // would be lost.
    if (!UsesTrigrams())
        budget.free += std::exchange(budget.trigram, 0);
    if (budget.machine + budget.trigram + budget.free == 0)
        return;
    CPassBudget trigram{ budget.trigram, TrigramAttemptsPerResult * budget.trigram };
    CPassBudget free{ budget.free, budget.free };
    // Raises results and attempts by the same number, so passed-on budget gets one attempt for
    // each result, even in the trigram pass.
    const auto grant = [](CPassBudget& pass, int extra) { pass = { pass.results + extra, pass.attempts + extra }; };
    CWordVariantGenerator generator = CreateGenerator(work_->machineStart, false);

    if (budget.machine > 0) {
        const int unused =
            budget.machine
            - RunPass(generator, GeneratorMode::Machine, { budget.machine, MachineAttemptsPerResult * budget.machine });
        // The readings have to be collected at once, since the next test needs to know whether one
        // of them is a dictionary word.
        CollectModelVariants();
        // Stops if the machine pass offered at least one path and a dictionary word has raised the
        // floor, be it now or from the best path.
        if (unused < budget.machine && work_->hasDictionaryWord)
            return;
        work_->isLaterPass = true;
        if (UsesTrigrams()) {
            // Split in proportion to the budgets. With 40, 10 and 10 and 28 paths offered, 12 are
            // unused and each pass gets 6: 16 results in 16 attempts for the free one, 16 in 56
            // for trigrams. The divisor is not zero, as each plan with a machine pass leaves
            // something to both others.
            const int freeShare = unused * budget.free / (budget.free + budget.trigram);
            grant(free, freeShare);
            grant(trigram, unused - freeShare);
        }
    }
    if (trigram.results > 0) {
        grant(free, trigram.results - RunPass(generator, GeneratorMode::Trigram, trigram));
        work_->isLaterPass = true;
    }
    // Only the results are capped. If the free pass has been granted 20 of each, it stops after 15
    // results but may still make 20 attempts. The trigram readings are collected together with
    // these, so they do not raise the floor for this pass.
    RunPass(generator, GeneratorMode::Free, { std::min(free.results, MaxFreeResults), free.attempts });
    CollectModelVariants();
}

// Returns the number of paths offered to the models, not counting wildcard copies. The caller
// subtracts it from the budget to find what is left for later passes.
int CLanguageProcessor::RunPass(CWordVariantGenerator& generator, GeneratorMode mode, CPassBudget budget)
{
    generator.SetMode(mode);
    int count = 0;
    for (int attempt = 0; attempt < budget.attempts && count < budget.results && generator.HasMore(); ++attempt) {
        const std::span<const CPathStep> path = generator.GetNext();
        std::optional<CContextVariant> variant = path.empty() ? std::nullopt : CreateVariant(path);
        if (!variant)
            continue;
        // A path that joins cells into fewer letters is still measured by the length of the best
        // path, so it is not judged as a shorter word.
        const int length = std::max(variant->LetterCount(), static_cast<int>(work_->bestPath.size()));
        // Paths come best first, so none of the later ones can do better.
        if (!CanReachFloor(OptimisticEstimate(length) + variant->estimate, length))
            break;
        // Without a dictionary this reading would stay below the floor even with its slack, so
        // only a dictionary can justify it.
        if (!work_->isLaterPass && !CanReachFloor(BestModelEstimate(length, true) + variant->estimate, length))
            variant->flags.Set(ReadingFlag::NeedsDictionary);
        // The count has to go up for every path, so it stands first in the condition. The wildcard
        // copies are made before the variant is moved away below.
        if (++count == 1 || variant->Has(ReadingFlag::AllFirstVariants))
            OfferWildcardVariants(path, mode, count);
        Offer(std::move(*variant), mode, count);
    }
    return count;
}

// Lets the dictionary fill in each doubtful letter of the path in turn.
void CLanguageProcessor::OfferWildcardVariants(std::span<const CPathStep> path, GeneratorMode mode, int ordinal)
{
    if (!work_->canUseDictionary || !translations_->Graphemes().Has(UnknownGrid))
        return;
    for (size_t i = 0; i < path.size(); ++i) {
        const int wildcard = path[i].cell->result.FindGraphemeIndex(UnknownGrid);
        // The unknown grid has to stand behind the chosen variant in the list of its cell. With
        // machine guidance the quality of the letter does not matter.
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

// Passes a reading to each model that accepts it and for which it can still reach the floor. In
// the emergency stage neither is asked, so all active models get it. Nothing comes back from here:
// the results wait in the models until CollectModelVariants fetches them.
void CLanguageProcessor::Offer(CContextVariant variant, GeneratorMode mode, int ordinal)
{
    const bool withoutDictionary = analyzer_.HasOption(ContextOption::NoDictionaries);
    variant.flags.Set(ReadingFlag::DictionaryDisabled, withoutDictionary);
    variant.ordinal = ordinal;
    variant.predictedQuality = work_->predictedQuality;
    LogOfferedPath(variant, GetName(kind_), ordinal == 0 ? "best" : GetName(mode));

    // The last model that wants the reading gets the original.
    const int length = variant.WordLength();
    CModel* waiting = nullptr;
    for (CModel* model : activeModels_) {
        if (stage_ != ProcessorStage::Emergency
            && !(CanReachFloor(GetModelEstimate(*model, length, withoutDictionary) + variant.estimate, length)
                 && model->AcceptsFragment(variant)))
            continue;
        // If the first and third of three models want the reading, the first gets a copy when the
        // third is found, and the third gets the original after the loop.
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
    // With the best first, the floor rises early and most weaker variants are passed over without
    // the costly comparison.
    SortByScore(variants);
    CVariantList prohibited;
    analyzer_.ProhibitedWords().RemoveMatches(variants, prohibited);

    const CRasterFragmentComparator comparator(work_->fragment);
    for (CContextVariant& variant : variants) {
        // Such variants must not set the floor for others, but they stay in the list and move on
        // to the results. The best path is exempt from the score test, because its reliability has
        // to be judged in any case.
        if (variant.Has(ReadingFlag::Suspicious) || variant.unknownCount > 0
            || (variant.Score() <= work_->qualityFloor && variant.ordinal != 0))
            continue;
        RaiseFloor(variant, comparator);
        if (variant.ordinal == 0 && !work_->hasReliableFirstWord)
            work_->hasReliableFirstWord = IsReliableWord(variant);
    }
    work_->results.splice(work_->results.end(), variants);
}

// The score is tested again after the bonus, which may have changed it. The geometry estimate
// counts for the floor only and is not added to the score of the variant. A dictionary word is
// noted only if it has raised the floor.
void CLanguageProcessor::RaiseFloor(CContextVariant& variant, const CRasterFragmentComparator& comparator)
{
    comparator.CalculateBonus(variant);
    if (variant.Score() <= work_->qualityFloor || variant.Has(ReadingFlag::MaybeProhibited))
        return;
    const int score = variant.Score() + work_->fragment.GetGeometryEstimate(variant);
    if (score > work_->qualityFloor) {
        work_->qualityFloor = score;
        work_->hasDictionaryWord = work_->hasDictionaryWord || variant.IsDictionaryWord();
    }
}

// Whether the best path spells a word so clearly that no other path is worth a look.
bool CLanguageProcessor::IsReliableWord(CContextVariant& variant) const
{
    const auto looksLikeTwoLetters = [](const CLetter& letter) { return letter.cell->Has(CellFlag::LooksLikeTwo); };
    if (!variant.IsDictionaryWord() || variant.Has(ReadingFlag::CutToFirstCharacters)
        || !work_->fragment.IsCleanVariant(variant) || std::ranges::any_of(variant.letters, looksLikeTwoLetters))
        return false;
    const int substitutedCells = CountSubstitutedCells(variant);
    // A long word may have one substituted cell. A shorter one, or one that may contain a line
    // break, may have none and must also be free of doubtful cuts.
    if (variant.builtLetterCount >= ConvincingWordLength && !variant.Offers(Unicode::NewLineSymbol))
        return substitutedCells < 2;
    return substitutedCells == 0 && !variant.Has(ReadingFlag::NearDoubtfulCut)
           && SumCutPenalties(variant, 0, variant.LetterCount()) < SuspiciousCutPenalty;
}

// Of the readings that no dictionary confirms, the best always goes out, and the others if they have a chance.
void CLanguageProcessor::HandOut(CVariantList& result)
{
    SortByScore(work_->results);
    const CRasterFragmentComparator comparator(work_->fragment);
    const int length = static_cast<int>(work_->bestPath.size());
    bool hasUnconfirmed = false;
    // Relies on going through the results from the best down. The first unconfirmed reading passes
    // and sets hasUnconfirmed, and from then on others like it have to reach the floor within the
    // slack. Dictionary words and readings made of first variants throughout are exempt.
    KeepIf(work_->results, [&](CContextVariant& variant) {
        const bool mustCompete =
            hasUnconfirmed && !variant.IsDictionaryWord() && !variant.Has(ReadingFlag::AllFirstVariants);
        // Tested before the bonus to spare hopeless readings the comparison, and once more after
        // it, since the bonus may change the score.
        if (mustCompete && !CanReachFloor(variant.Score(), length))
            return false;
        comparator.CalculateBonus(variant);
        hasUnconfirmed = hasUnconfirmed || !variant.IsDictionaryWord();
        return !mustCompete || CanReachFloor(variant.Score(), length);
    });
    // Adds to what other processors have left in the list, without sorting the whole, and leaves
    // the results of this fragment empty.
    result.splice(result.end(), work_->results);
}

} // namespace Kestrel
