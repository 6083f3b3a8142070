// The questions that the hypotheses ask about how far the best reading of a word can be trusted.
#include "Context/Fragments/ContextFragment.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Fragments/WordStatistics.h"
#include "Context/Models/Model.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

namespace {

bool FitsNoModel(const CContextVariant& variant)
{
    return variant.model->IsAny({ ModelClass::Emergency, ModelClass::UnmodelWord });
}

// IsDoubtful, IsSuspicious and ConfirmationLevel all build on this, so a change here shifts all
// three grades.
bool IsConfirmed(const CContextVariant& variant)
{
    return variant.IsDictionaryWord() || variant.model->IsFormatModel();
}

// How much worse than the best path a confirmed word may read and still be believed.
int AllowedLoss(int wordLength)
{
    // The caller compares with >=, so 5 letters bear a loss of 17 but not of 18, and a reading
    // without a word bears not even 0.
    return wordLength == 0 ? 0 : 8 + 2 * wordLength;
}

// The shapes of fixed-pitch type that pass for digits or for each other.
int ConfusionPenalty(const CImageRecognizer& cell)
{
    struct CConfusion {
        const CGridSet& shapes;
        const CGridSet& rivals;
        int weight;
    };
    static const CConfusion Confusions[] = {
        { "-"_grids, "."_grids, 10 },   { GeometricSymbolGrids(), "."_grids, 10 }, { "D"_grids, "O Q"_grids, 16 },
        { "Q"_grids, "O D"_grids, 10 }, { "Ц"_grids, "M N П"_grids, 10 },          { "b"_grids, "6 L"_grids, 10 },
        { "S"_grids, "3 5"_grids, 10 }, { "E a г1"_grids, "2"_grids, 10 },
    };
    // The first row that holds the cell's top shape decides; later rows are not tried.
    for (const CConfusion& confusion : Confusions) {
        if (confusion.shapes.Has(cell.TopGrapheme())) {
            const int count =
                std::ranges::count_if(cell.result, [&](const CRecVariant& v) { return confusion.rivals.Has(v.grid); });
            // The weight is scaled by the share of rivals among the cell's variants: an S that may
            // also be a 5, but not a 3, gets 10 * 1 / 2 = 5.
            return Vsk::RoundDivideAwayFromZero(confusion.weight * count, confusion.rivals.GetCount());
        }
    }
    return 0;
}

} // namespace

bool CContextFragment::IsDoubtful() const
{
    const CContextVariant& best = Best();
    // These count even against a confirmed word; the milder signs below do not.
    if ((best.unknownCount > 0 && best.LetterCount() < 4) || statistics_.hasUnreadLetter)
        return true;
    const bool isShaky =
        !statistics_.isAllFirm || (best.Has(ReadingFlag::NearDoubtfulCut) && !LineFlags().Has(TextType::Cmc7));
    // A dictionary, a format or a single CJK letter outweighs shaky cells.
    return isShaky && !IsConfirmed(best) && best.cjkLetterCount == 0;
}

// The order of the tests matters: unknown letters come first, then the early exits for long words,
// then faults that even a confirmed word must answer for, and last the tests for unconfirmed
// words.
bool CContextFragment::IsSuspicious() const
{
    const CContextVariant& best = Best();
    const CWordStatistics& cells = statistics_;
    if (best.unknownCount > 0)
        return true;
    if (cells.cellCount > 5) {
        // No other hypothesis will make anything of a word that is this bad.
        if (cells.AverageConfidence() < 36 && 3 * cells.confidentCells < cells.cellCount)
            return false;
        if (cells.AverageConfidence() > 49 && LineFlags().Has(TextType::Cmc7))
            return false;
    }
    // A doubtful cut weighs only while at most two letters are built; the other signs weigh at any
    // count.
    const bool hasBadCell = cells.hasOversizedMerge || cells.hasUnreadLetter || cells.hasPoorCutLetter
                            || (best.builtLetterCount <= 2 && best.Has(ReadingFlag::NearDoubtfulCut));
    if (hasBadCell || FitsNoModel(best) || !HasCrediblePunctuation(best)
        || best.predictedQuality - best.estimate >= AllowedLoss(best.WordLength()))
        return true;
    if (IsConfirmed(best))
        return false;
    // One substitute letter is tolerated, two are not.
    if (best.bonus < 0 || cells.brokenLetters > 1)
        return true;
    // A word model without a dictionary can't be confirmed by one, so well recognized cells are
    // enough for it; the rest need sure cells throughout.
    const bool hasNoDictionary =
        best.model->Is(ModelClass::Word) && best.model->DictionaryRequestProcessor() == nullptr;
    return !(hasNoDictionary ? cells.isAllSureOrGood : cells.isAllSure);
}

bool CContextFragment::IsWeak() const
{
    const CContextVariant& best = Best();
    if (best.LetterCount() <= 3 && (best.unknownCount > 0 || statistics_.AverageConfidence() < 30))
        return true;
    if (FitsNoModel(best) || statistics_.hasUnreadLetter)
        return true;
    const bool isSureFormat = best.model->IsFormatModel() && statistics_.isAllSure;
    // A slash keeps even a dictionary word weak. A format escapes only if all its letters are
    // sure.
    return !isSureFormat && (!best.IsDictionaryWord() || best.Offers(u'/'));
}

bool CContextFragment::IsUnconfirmed() const
{
    const CContextVariant& best = Best();
    // The lack of a dictionary hit counts only where the model has a dictionary to ask. One unsure
    // letter is enough even for a dictionary word.
    return best.unknownCount > 0 || (best.model->DictionaryRequestProcessor() != nullptr && !best.IsDictionaryWord())
           || FitsNoModel(best) || !statistics_.isAllSure;
}

int CContextFragment::ConfirmationLevel() const
{
    const CContextVariant& best = Best();
    // Without a dictionary or format, level 1 is the most a word can reach, and a single unknown
    // trigram takes it to 0.
    if (!IsConfirmed(best))
        return best.unknownTrigrams == 0 ? 1 : 0;
    const auto levelIf = [](bool isFullyConfirmed) { return isFullyConfirmed ? 2 : 1; };
    // With unknown letters, only a word of ten or more is long enough to be beyond doubt.
    if (best.unknownCount > 0)
        return levelIf(best.WordLength() > 9);
    // From five letters on, only a compound with a slash is held at level 1.
    if (best.WordLength() > 4)
        return levelIf(!(best.model->Is(ModelClass::Word) && best.Has(ReadingFlag::CompoundWord) && best.Offers(u'/')));
    // Short words match by chance, so everything must agree. Of 4 letters at most 1 may be a
    // superscript; of 2 or 3, none.
    return levelIf(best.WordLength() > 1 && !(best.model->IsFormatModel() && best.Has(ReadingFlag::OldStyleDigits))
                   && (best.ordinal == 0 || best.Has(ReadingFlag::AllFirstVariants))
                   && CountSuperscriptLetters() < std::max(best.LetterCount() / 2, 1));
}

int CContextFragment::CountSuperscriptLetters() const
{
    return std::ranges::count(Best().letters, ScriptPosition::Superscript, &CLetter::Position);
}

bool CContextFragment::IsDigitMix() const
{
    constexpr int ConfirmedLimit = 30;
    // One point above the limit, so that a single decisive sign convinces even against a confirmed
    // word.
    constexpr int Decisive = ConfirmedLimit + 1;
    const CContextVariant& best = Best();
    int score = 0;
    // Looks at all the readings, not just the best.
    if (std::ranges::any_of(variants, [](const CContextVariant& v) { return v.Has(ReadingFlag::HasStrokeGrapheme); }))
        score += Decisive;
    // Five points suffice alone for an unconfirmed word, whose limit is 0, but not for a confirmed
    // one.
    if (best.LetterCount() == 1 && "O O1 1 2 3 4 5 6 7 8 9 T T- S B E b г1"_grids.Has(best.letters[0].grapheme))
        score += 5;

    bool hasDigits = false;
    bool hasLetters = false;
    for (const CLetter& letter : best.letters) {
        const CImageRecognizer& cell = *letter.cell;
        score += ConfusionPenalty(cell);
        if (cell.HasInkCut()
            && (cell.result.HasGraphemeFrom(". ,"_grids) || cell.result.HasGraphemeFrom(GeometricSymbolGrids())))
            score += Decisive;
        // Shapes in neither list count as letters, and those of the second list as neither: 1 with
        // O is no mix, 1 with A is.
        if ("1 2 4 5 6 7 8 9"_grids.Has(cell.TopGrapheme()))
            hasDigits = true;
        else if (!"O O1 3 % . , - /"_grids.Has(cell.TopGrapheme()))
            hasLetters = true;
    }
    // Digits beside letters decide whatever the score; confirmation raises only the limit for the
    // score.
    return (hasDigits && hasLetters) || score > (ConfirmationLevel() == 2 ? ConfirmedLimit : 0);
}

bool CContextFragment::IsStrongDictionaryWord() const
{
    return Best().IsRegularWord() && Best().Has(ReadingFlag::MarkedDictionaryWord);
}

bool CContextFragment::IsSafeToMerge(const CContextFragment& next) const
{
    // `next` must start where this word ends. Only this word's Joinable flag is asked for, not
    // that of `next`.
    VSK_ASSERT(next.Source() == Target());
    if (!flags.Has(WordFlag::Joinable))
        return false;
    const bool isThai = Best().model->ReadsThaiWords();
    // What remains is a glued border without a space where Thai meets another script.
    if (!End().isGlued || End().isSpace || isThai == next.Best().model->ReadsThaiWords())
        return true;
    // Picks the word that is not Thai, which must then follow a format, as a number does.
    return (isThai ? next : *this).Best().model->IsFormatModel();
}

} // namespace Kestrel
