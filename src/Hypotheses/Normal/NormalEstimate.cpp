// The part of CNormalHypothesis that sums its words up into the estimate by which hypotheses are made and compared.
#include "Context/Models/Model.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/Measures/BoldDetector.h"

namespace Kestrel {

namespace {

using enum EstimateFlag;

// The hairlines of faint print are so thin that letters are cut through them, or gone, so that only stems are left.
struct CThinPrintSigns {
    // Letter groups with an image whose best shape is a single connected form; side-by-side and
    // multi-part shapes are left out, since gaps belong to them.
    int letters = 0;
    // Sides of letters that are such cuts.
    int broken = 0;
    // A subset of the letters, so that letters minus stems, the full letters, cannot fall below
    // zero.
    int stems = 0;

    void Add(const CContextVariant& word)
    {
        // Steps from group to group, so that a group counts once, by its first cell.
        for (int i = 0; i < word.LetterCount(); i = word.NextGroup(i)) {
            const CImageRecognizer& cell = *word.letters[i].cell;
            const GridId top = cell.Summary().topGrapheme;
            if (!cell.Has(CellFlag::HasImage) || SideBySideGrids().Has(top) || MultiPartGrids().Has(top))
                continue;
            ++letters;
            // One letter can add two broken sides. The end side counts only when the group is a
            // single letter.
            broken += cell.Has(CellFlag::InkAtStart) + (cell.Has(CellFlag::InkAtEnd) && word.NextGroup(i) == i + 1);
            if (StickLikeGrids().Has(top) || "t ( ) |1 \\ / f"_grids.Has(top)) {
                ++stems;
                // A stick followed by small punctuation counts as one more broken side, as the
                // mark may be what is left of the same letter.
                broken += StickGrids().Has(top) && i + 1 < word.LetterCount()
                          && SmallPunctuationGrids().Has(word.letters[i + 1].cell->Summary().topGrapheme);
            }
        }
    }
};

// The better thickening has done so far, the fewer broken letters it takes.
bool IsWorthThickening(const CNormalHypothesis& reading)
{
    // The tests below run from special cases to the general one, and the first that applies
    // decides. All of them weigh broken sides against full letters, with a floor of one or two so
    // that integer division cannot bring the demand down to nothing.
    const CLeftContext& context = reading.LeftContext();
    if (!UseSuperThin.Get() || context.position.textType.Has(TextType::Bold)
        || reading.FirstFragment().Piece().isTrivial)
        return false;
    CThinPrintSigns signs;
    for (const CContextFragment* word : reading.Words())
        signs.Add(word->Best());
    const int fullLetters = signs.letters - signs.stems;
    const auto [wins, losses] = context.superThin;
    // With no wins two losses are enough; with 3 wins it takes 8.
    const bool keepsLosing = losses >= 2 * wins + 2;
    // A reading that raised no suspicion is thickened only if it has at most two full letters and
    // at least as many broken sides.
    if (!reading.Estimate().Has(Suspicious))
        return !keepsLosing && fullLetters < 3 && signs.broken >= std::max(fullLetters, 1);
    // A piece that looks thin needs just one broken side, or stems for half of its letters.
    // Superscripts rule this out, since small letters have thin strokes anyway.
    if (std::ranges::any_of(reading.Fragments(), &CLineFragment::LooksThin)
        && reading.Estimate().superscriptLetters == 0)
        return signs.broken > 0 || signs.stems >= signs.letters / 2;
    // After many losses the demand is highest: 8 full letters need 6 broken sides.
    if (keepsLosing)
        return signs.broken >= std::max(3 * fullLetters / 4, 1);
    // After clear success, such as 6 wins to 4 losses, or on an enlarged line, 8 full letters need
    // only 2.
    if ((wins > 3 && 2 * wins >= 3 * losses) || reading.FirstFragment().Line().Params().scale > 1)
        return signs.broken >= std::max(fullLetters / 4, 1);
    // The ordinary case: 8 full letters need 3 broken sides. The first half matters only with no
    // more than one full letter, where a single broken side is then enough.
    return 2 * signs.broken > fullLetters || signs.broken >= std::max(3 * fullLetters / 8, 2);
}

// FillEstimate joins these flags over the words, so one word is enough to set a flag for the whole
// reading. LooksTooBold is provisional here: it goes along with Suspicious until FillEstimate
// checks the text type.
EstimateFlags GetFlagsOf(const CContextFragment& word)
{
    const CContextVariant& best = word.Best();
    const CImageSplitter& start = word.Start().Cut();
    const bool isUnmodelled = best.model->Is(ModelClass::UnmodelWord)
                              || (best.model->Is(ModelClass::PunctString) && !best.IsDictionaryWord());
    // The first word has no gap before it within the reading, so noise at its start is not counted
    // as noise between words.
    return EstimateFlags()
        .Set({ Suspicious, LooksTooBold }, word.IsSuspicious())
        .Set(WorthSplitting, word.IsWeak())
        .Set(Unconfirmed, word.IsUnconfirmed())
        .Set(DigitMix, start.Line().Params().flags.Has(LineFlag::MayBeOcrA) && word.IsDigitMix())
        .Set(HasEmergencyWord, best.model->Is(ModelClass::Emergency))
        .Set(HasUnmodelledWord, isUnmodelled)
        .Set(HasSlantedShape, word.Statistics().hasSlantedShape)
        .Set(HasNoiseBetweenWords, word.Start().Previous() != nullptr && start.HasAbsorbed())
        .Set(MayBeGothic, start.Line().Params().flags.Has(LineFlag::MayBeGothic));
}

} // namespace

void CNormalHypothesis::FillEstimate()
{
    EstimateFlags& flags = estimate.flags;
    // The two "all" flags start set and the first word that fails clears them for good; a reading
    // without words therefore keeps both.
    flags.Set({ AllInDictionary, AllStrict }).Set({ Suspicious, LooksTooBold, Unconfirmed }, hasFailedJoin_);
    // This assignment discards any earlier mark, so MarkForSecondStage has an effect only after
    // Recognize.
    isSecondStageCandidate_ = hasFailedJoin_;

    CEstimateMeans means;
    for (const CContextFragment* word : words_) {
        const CContextVariant& best = word->Best();
        const CWordStatistics& statistics = word->Statistics();
        isSecondStageCandidate_ |= word->IsDoubtful();
        flags |= GetFlagsOf(*word);
        flags.Set(AllInDictionary, flags.Has(AllInDictionary) && best.IsDictionaryWord());
        flags.Set(AllStrict, flags.Has(AllStrict) && best.model->IsFormatModel());

        means.confirmation.Add(word->ConfirmationLevel(), best.LetterCount());
        // Sums go in together with their counts, not as a mean for each word, so that a short word
        // does not weigh as much as a long one.
        means.confidence.AddSum(statistics.confidenceSum, statistics.cellCount);
        means.secondary.AddSum(statistics.secondarySum, statistics.secondaryCount);
        estimate.confidentCells += statistics.confidentCells;
        // The lowest value over all words is what CMainTextRecognizer adds up to judge the quality
        // of the page.
        estimate.confidenceMinimum = std::min(estimate.confidenceMinimum, statistics.minimumConfidence);
        estimate.superscriptLetters += word->CountSuperscriptLetters();
        estimate.geometryScore += statistics.geometryScore;
        estimate.counters += word->Counters();
    }
    means.WriteTo(estimate);

    const auto hasWordOf = [this](ItalicClass slant) {
        return std::ranges::find(words_, slant, &CContextFragment::GetItalicClass) != words_.end();
    };
    const bool mixesSlants = hasWordOf(ItalicClass::Upright) && hasWordOf(ItalicClass::Italic);
    // Splitting needs a boundary between words, so a single weak word loses the flag here.
    flags.Set(WorthSplitting, words_.size() >= 2 && (mixesSlants || flags.Has(WorthSplitting)));
    flags.Set(LooksTooBold, flags.Has(LooksTooBold) && leftContext.position.textType.Has(TextType::Bold));
    // This must follow the loop, because IsWorthThickening reads the Suspicious flag and the
    // superscript count from the estimate.
    flags.Set(LooksTooThin, !words_.empty() && IsWorthThickening(*this));
    flags.Set(Truncated, std::ranges::any_of(fragments_, &CLineFragment::IsTruncated));
}

} // namespace Kestrel
