/*
 * Decides how much work one word deserves. The constructor predicts the quality of the best path
 * through the word's cells, and that number becomes the yardstick. Each stage attaches its
 * processors, sorts them with the most promising first and runs them one by one until Convinces
 * accepts a reading. Readings that do not convince stay in the fragment all the same, and may
 * spare the word the later stages by explaining the best path. The emergency stage is the last
 * resort for a word without readings.
 */
#include "Context/Analyzer/FragmentAnalyzer.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Analyzer/QualityPredictor.h"
#include "Context/Fragments/ContextFragment.h"
#include "Context/Models/Processors/LanguageProcessor.h"
#include "Platform/Vsk/Sort.h"

namespace Kestrel {

namespace {

constexpr int NoQuality = CLanguageProcessor::NoQuality;

// The processors of one stage, attached to a word for as long as this lives.
class CAttachedStage {
public:
    CAttachedStage() = default;
    CAttachedStage(const CAttachedStage&) = delete;
    ~CAttachedStage()
    {
        for (CLanguageProcessor* processor : processors)
            processor->DetachFragment();
    }

    void Attach(CLanguageProcessor& processor, CContextFragment& fragment)
    {
        // Recorded before attaching, so that the destructor detaches the processor even if
        // AttachFragment throws.
        processors.push_back(&processor);
        processor.AttachFragment(fragment);
    }

    std::vector<CLanguageProcessor*> processors;
};

bool AreWordProcessors(const CLanguageProcessor& a, const CLanguageProcessor& b)
{
    return a.GetKind() == ProcessorKind::Word && b.GetKind() == ProcessorKind::Word;
}

bool AreDialects(const CLanguageProcessor& a, const CLanguageProcessor& b)
{
    return AreWordProcessors(a, b)
           && Languages::GetPrimaryLanguage(a.Language()->id) == Languages::GetPrimaryLanguage(b.Language()->id);
}

bool HasWeakLetter(const CContextVariant& variant)
{
    // Small losses add up: three cells read 5 below their top quality reach the limit of 15,
    // though no single letter need be under 30.
    constexpr int WeakQuality = 30;
    constexpr int LargeLoss = 15;
    const auto loss = [](const CLetter& letter) { return letter.cell->TopQuality() - letter.Quality(); };
    return std::ranges::any_of(variant.letters, [](const CLetter& letter) { return letter.Quality() < WeakQuality; })
           || SumOverCells(variant.letters, loss) >= LargeLoss;
}

bool HasOnlyProperLetters(const CContextVariant& variant)
{
    for (int i = 0; i < variant.LetterCount(); ++i)
        if (!variant.LetterCharactersAreTranslations(i))
            return false;
    return true;
}

// Another language may hold the word with just the accents that were read.
bool HasAccentMismatch(const CContextVariant& variant)
{
    return std::ranges::any_of(
        variant.letters,
        [&](const CLetter& letter) {
            return !letter.IsAmbiguous()
                   && IsTranslationOfOtherAccent(GetGlobalTranslationTable(), letter.grapheme, letter.Character(),
                                                 variant.IsSmallCaps());
        });
}

class CFragmentAnalyzer {
public:
    explicit CFragmentAnalyzer(CContextFragment& fragment) : fragment_(fragment), analyzer_(fragment.Analyzer())
    {
        if (const auto path = PredictBestPath(fragment, analyzer_.Alphabets().graphemes))
            bestPathQuality_ = path->quality;
    }

    void Analyze()
    {
        using enum ProcessorStage;
        if (bestPathQuality_ != NoQuality) {
            // The test against Identifiers relies on the order of the enumerators. Main and
            // MixedWords run until a reading convinces; the stages after them are also skipped
            // once the best path is explained, which returns just as a convincing reading does.
            for (const ProcessorStage stage : { Main, MixedWords, Identifiers, LanguageDetection })
                if ((stage >= Identifiers && isBestPathExplained_) || RunStage(stage))
                    return;
        }
        if (fragment_.variants.empty())
            RunStage(Emergency);
    }

private:
    CContextFragment& fragment_;
    const CContextAnalyzer& analyzer_;
    int bestPathQuality_ = NoQuality;
    int qualityFloor_ = NoQuality / 2;
    // The best path reads as a word of the line's language or as a number.
    bool isBestPathExplained_ = false;

    bool RunStage(ProcessorStage stage)
    {
        CAttachedStage attached;
        for (CLanguageProcessor* processor : analyzer_.ActiveProcessors())
            if (processor->Stage() == stage)
                attached.Attach(*processor, fragment_);
        std::vector<CLanguageProcessor*>& order = attached.processors;
        Vsk::SortByRule(order, [this](const auto* a, const auto* b) { return GoesBefore(*a, *b); });

        for (size_t i = 0; i < order.size(); ++i) {
            CVariantList found;
            order[i]->ProcessFragment(found, qualityFloor_);
            const CLanguageProcessor* next = i + 1 < order.size() ? order[i + 1] : nullptr;
            const bool isDone =
                std::ranges::any_of(found, [&](CContextVariant& v) { return Convinces(v, *order[i], next); });
            fragment_.variants.splice(fragment_.variants.end(), found);
            if (isDone)
                return true;
        }
        return false;
    }

    bool GoesBefore(const CLanguageProcessor& a, const CLanguageProcessor& b) const
    {
        constexpr int CloseQuality = 5;
        // Widened before subtracting, since the difference of two ints may not fit an int.
        const int64_t lead = int64_t{ a.PredictedQuality() } - b.PredictedQuality();
        // Beyond 5 points, or when either is no word processor, the higher prediction goes first
        // and a number processor wins a tie. Within 5 points the line's language comes first: it
        // runs before a rival that leads by 4, but after one that leads by 6.
        if (!AreWordProcessors(a, b) || std::abs(lead) > CloseQuality)
            return lead != 0 ? lead > 0 : a.GetKind() == ProcessorKind::Number;

        const CLeftContext& context = fragment_.LeftContext();
        const LanguageId first = a.Language()->id;
        const LanguageId second = b.Language()->id;
        if ((first == context.language) != (second == context.language))
            return first == context.language;
        return lead != 0 ? lead > 0 : context.LanguageRank(first) < context.LanguageRank(second);
    }

    bool IsInLanguageOfLine(const CModel& model) const
    {
        const LanguageId current = fragment_.LeftContext().language;
        return current == 0 || model.SingleLanguage() == nullptr || model.SingleLanguage()->id == current;
    }

    bool Convinces(CContextVariant& variant, const CLanguageProcessor& processor, const CLanguageProcessor* next)
    {
        if (!fragment_.IsCleanVariant(variant))
            return false;
        const CModel& model = *variant.model;
        const bool readsBestPath = variant.estimate == bestPathQuality_;
        if (readsBestPath) {
            // Set before the stricter tests below, so a reading that goes on to fail them can
            // still make Analyze skip the later stages.
            isBestPathExplained_ = (model.Is(ModelClass::Word) && IsInLanguageOfLine(model))
                                   || model.IsAny({ ModelClass::Number, ModelClass::ArabicNumber });
        }
        if (HasWeakLetter(variant))
            return false;
        // A dialect that is next in line gets its turn if the word carries a negative bonus here
        // or falls short of what that dialect predicts.
        if (next != nullptr && AreDialects(processor, *next)
            && (variant.bonus < 0 || variant.estimate < next->PredictedQuality()))
            return false;
        if (variant.IsDictionaryWord() && IsConvincingWord(variant, next))
            return true;
        return readsBestPath && variant.builtLetterCount >= 3 && model.IsFormatModel() && HasOnlyProperLetters(variant)
               && AnyOffers(variant.Word(), analyzer_.Alphabets().safeDigits);
    }

    // The shorter the word, the more it has to be ahead of what the next processor can reach.
    bool IsConvincingWord(const CContextVariant& variant, const CLanguageProcessor* next) const
    {
        // With no next processor the rival is NoQuality, so an estimate above that counts as
        // ahead, and the test below then settles before it reaches the dereference of next.
        const int rivalQuality = next != nullptr ? next->PredictedQuality() : NoQuality;
        const bool isAhead = variant.estimate > rivalQuality;
        const bool isExact = variant.ordinal == 0 || variant.Has(ReadingFlag::AllFirstVariants);
        const int length = variant.builtLetterCount;
        // Six letters suffice without the checks on cuts and line language further down. A word
        // that is neither exact nor ahead still passes if the next processor is outside the main
        // stage and predicts less than 10 more: 8 behind passes, 10 does not.
        if (length >= 6 && !HasAccentMismatch(variant)
            && (isExact || isAhead || (next->Stage() != ProcessorStage::Main && rivalQuality - variant.estimate < 10)))
            return true;
        if (variant.Has(ReadingFlag::NearDoubtfulCut) || !HasOnlyProperLetters(variant)
            || !IsInLanguageOfLine(*variant.model))
            return false;
        // Exact words need 4 letters when ahead and 5 otherwise; 3 are enough only when ahead and
        // with ordinal 0. A longer word turned down above for its accents may still pass here.
        return (isExact && length >= (isAhead ? 4 : 5)) || (isAhead && variant.ordinal == 0 && length >= 3);
    }
};

} // namespace

void AnalyzeFragment(CContextFragment& fragment)
{
    CFragmentAnalyzer(fragment).Analyze();
}

} // namespace Kestrel
