// The criteria that look at two hypotheses as wholes, and at how they divide the text into words.
#include "Context/Models/Model.h"
#include "Hypotheses/Comparison/Criteria.h"
#include "Hypotheses/Normal/NormalHypothesis.h"

namespace Kestrel {

namespace {

using enum EstimateFlag;
using CHypothesis = CFragmentHypothesis;

// What the criteria cost, in points of the geometry score.
constexpr int SuperscriptCost = 3;
constexpr int ItalicStartCost = 3;
constexpr int ItalicEndCost = 1;
constexpr int MatrixEndCost = 2;
constexpr int OddSlantLetterCost = 6;
constexpr int WrongStyleCost = 1000;
constexpr int VainStretchCost = 3;
constexpr int MisplacedSuperscriptCost = 5;

// One of the two flags, or both for a complex hypothesis whose members differ.
EstimateFlags SlantOf(const CHypothesis& hypothesis)
{
    return hypothesis.Estimate().flags & EstimateFlags{ ReadUpright, ReadSlanted };
}

int CompareIntegralQuality(const CHypothesis& a, const CHypothesis& b)
{
    return a.Estimate().geometryScore - b.Estimate().geometryScore;
}

// On the wrong base line, letters turn into superscripts.
int CompareBaseLine(const CHypothesis& a, const CHypothesis& b)
{
    const bool differsOnlyInBaseLine = a.IsVariation() != b.IsVariation() && SlantOf(a) == SlantOf(b)
                                       && a.Estimate().confirmationAverage == b.Estimate().confirmationAverage;
    return differsOnlyInBaseLine ? SuperscriptCost * (b.Estimate().superscriptLetters - a.Estimate().superscriptLetters)
                                 : 0;
}

// Text tends to go on as it was. A word that is read again may as well go with the word after it.
int GetSlantChangePenalty(const CHypothesis& hypothesis, const std::optional<CWordContext>& context)
{
    const bool wasSlanted = hypothesis.InitialLeftContext().isLastWinnerSlanted;
    const bool isSlanted = SlantOf(hypothesis) == ReadSlanted;
    if (isSlanted == wasSlanted || (context && context->isNextItalic == isSlanted))
        return 0;
    return isSlanted ? ItalicStartCost : SlantOf(hypothesis) == ReadUpright ? ItalicEndCost : 0;
}

int CompareItalic(const CHypothesis& a, const CHypothesis& b)
{
    constexpr HypothesisKinds Plain{ HypothesisKind::Normal, HypothesisKind::Italic };
    const int lead = std::clamp(a.Estimate().secondaryAverage - b.Estimate().secondaryAverage, -1, 1);
    if (!Plain.Has(a.Kind()) || !Plain.Has(b.Kind()))
        return lead;
    // The first reading of a word that is read again did not know the word after it.
    const std::optional<CWordContext>& context = a.Reference();
    return SlantOf(a) == SlantOf(b) ? 0 : lead - GetSlantChangePenalty(a, context) + GetSlantChangePenalty(b, context);
}

// A letter or two do not prove that dot-matrix print has ended.
int ComparePrinter(const CHypothesis& a, const CHypothesis& b)
{
    const auto leavesMatrix = [](const CHypothesis& hypothesis) {
        return hypothesis.InitialLeftContext().position.textType.Has(TextType::Printer)
               && !hypothesis.LeftContext().position.textType.Has(TextType::Printer);
    };
    const bool isShort = std::max(a.Estimate().letterCount, b.Estimate().letterCount) <= 2;
    return isShort ? MatrixEndCost * (leavesMatrix(b) - leavesMatrix(a)) : 0;
}

// A dictionary's word counts only when its letters are not much worse than the text around it.
bool IsLegible(const CHypothesis& hypothesis)
{
    const CReadingEstimate& estimate = hypothesis.Estimate();
    const bool hasClearShapes = estimate.secondaryAverage >= 50;
    return estimate.confidenceAverage >= 40 && hypothesis.QualityShortfall() < (hasClearShapes ? 15 : 10);
}

int GetSpelledBonus(const CHypothesis& hypothesis, int length)
{
    // By the length of the word.
    constexpr int LongWord = 5;
    static constexpr int Confirmed[LongWord + 1] = { 0, 0, 5, 10, 15, 30 };
    static constexpr int InDictionary[LongWord + 1] = { 0, 0, 0, 5, 7, 10 };
    if (!IsLegible(hypothesis))
        return 0;
    const CReadingEstimate& estimate = hypothesis.Estimate();
    const int index = std::min(length, LongWord);
    if (estimate.IsFullyConfirmed())
        return Confirmed[index];
    return estimate.confirmationAverage == PartlyConfirmed && estimate.Has(AllInDictionary) ? InDictionary[index] : 0;
}

bool ContradictsOwnSlant(const CHypothesis& hypothesis)
{
    const CWordCounters& votes = hypothesis.Estimate().counters;
    return (hypothesis.Kind() == HypothesisKind::Italic && votes.italicLetters < votes.uprightLetters)
           || (hypothesis.Kind() == HypothesisKind::Normal && votes.uprightLetters < votes.italicLetters);
}

int CompareSpelled(const CHypothesis& a, const CHypothesis& b)
{
    const int length = (a.Estimate().letterCount + b.Estimate().letterCount) / 2;
    const int lead = GetSpelledBonus(a, length) - GetSpelledBonus(b, length);
    const bool isLeaderInDoubt = ContradictsOwnSlant(lead > 0 ? a : b) && !ContradictsOwnSlant(lead > 0 ? b : a);
    return isLeaderInDoubt ? 0 : lead;
}

// For letters whose shapes are italic in an upright reading, and the reverse.
int GetStylePenalty(const CHypothesis& hypothesis)
{
    constexpr int MaxChanceVotes = 3;
    const CWordCounters& votes = hypothesis.Estimate().counters;
    if (votes.uprightLetters + votes.italicLetters <= MaxChanceVotes && votes.lettersDecidedByPage == 0)
        return 0;
    if (SlantOf(hypothesis) == ReadUpright)
        return votes.Class() == ItalicClass::Italic ? WrongStyleCost : OddSlantLetterCost * votes.italicLetters;
    if (SlantOf(hypothesis) == ReadSlanted)
        return votes.Class() == ItalicClass::Upright ? WrongStyleCost : OddSlantLetterCost * votes.uprightLetters;
    int sum = 0;
    for (const CNormalHypothesis* member : hypothesis.Readings())
        sum += GetStylePenalty(*member);
    return sum;
}

int CompareSyncToStyle(const CHypothesis& a, const CHypothesis& b)
{
    return GetStylePenalty(b) - GetStylePenalty(a);
}

// Stretching must pay off in a word that something confirms.
int CompareStretch(const CHypothesis& a, const CHypothesis& b)
{
    constexpr HypothesisKinds Stretched{ HypothesisKind::NarrowText, HypothesisKind::WideText };
    if (a.Estimate().confirmationAverage != NotConfirmed || b.Estimate().confirmationAverage != NotConfirmed)
        return 0;
    return Stretched.Has(a.Kind()) ? -VainStretchCost : (Stretched.Has(b.Kind()) ? VainStretchCost : 0);
}

// What one word gains against the several that the other side has made of it.
int GetOneWordLead(const CWordList& one, const CWordList& several)
{
    if (one.size() != 1 || several.size() < 2)
        return 0;
    int convincing = 0;
    int doubtful = 0;
    for (const CContextFragment* word : several)
        (word->flags.Has(WordFlag::Joinable) ? convincing : doubtful) += word->Best().WordLength();
    const int length = one.front()->Best().WordLength();
    if (one.front()->flags.Has(WordFlag::Joinable))
        return 3 * doubtful > length ? 3 * doubtful : 0;
    return convincing >= length ? -2 * convincing : 0;
}

// A raised number belongs after a word, not before one.
int CountMisplacedSuperscripts(const CWordList& words)
{
    return std::ranges::count_if(
        words,
        [](const CContextFragment* word) {
            return word->Best().model->Is(ModelClass::Number)
                   && word->CountSuperscriptLetters() == word->Best().LetterCount()
                   && !word->flags.Has(WordFlag::StartsLine) && word->IsGluedToNext();
        });
}

} // namespace

int CompareFatalFaults(const CHypothesis& a, const CHypothesis& b)
{
    const auto lead = [&](EstimateFlag fault) { return b.Estimate().Has(fault) - a.Estimate().Has(fault); };
    if (lead(Truncated) != 0)
        return lead(Truncated);
    return a.Estimate().Has(ReadUpright) == b.Estimate().Has(ReadUpright) ? lead(HasEmergencyWord) : 0;
}

int CompareWholes(const CHypothesis& a, const CHypothesis& b)
{
    int sum = 0;
    for (const auto criterion : { CompareIntegralQuality, CompareBaseLine, CompareItalic, ComparePrinter,
                                  CompareSpelled, CompareSyncToStyle, CompareStretch })
        sum += criterion(a, b);
    return sum;
}

int CompareDivision(const CDivision& division)
{
    const auto& [a, b] = division;
    return GetOneWordLead(a, b) - GetOneWordLead(b, a)
           + MisplacedSuperscriptCost * (CountMisplacedSuperscripts(b) - CountMisplacedSuperscripts(a));
}

} // namespace Kestrel
