// The criteria on the places where two hypotheses have read different letters: the typical ways of a wrong cut.
#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Analyzer/PatternEvidence.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Models/Model.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Hypotheses/Comparison/Criteria.h"
#include "Hypotheses/Kinds/BinarHypothesis.h"

namespace Kestrel {

namespace {

using enum CellFlag;

// What each sign is worth, in points of the geometry score.
constexpr int ExtraLetterWeight = 3;
constexpr int CjkLetterBonus = 5;
constexpr int AllCellsCachedBonus = 10;
constexpr int NeedlessCutCost = 3;
constexpr int OddMergeCost = 10;
constexpr int OverlappedDotCost = 7;
constexpr int CutOffMarkCost = 3;
constexpr int DotCutFromNextCost = 10;
constexpr int CutOffLowQuoteCost = 15;
constexpr int LigatureGapCost = 5;
// For one letter against two.
constexpr int TallStemsCost = 4;
constexpr int TallStemsWithFlagCost = 12;
constexpr int BrokenCapitalLCost = 2;
constexpr int UncutLetterBonus = 5;
constexpr int ColonBonus = 10;
constexpr int TrimmedMarkCost = 10;
constexpr int FusedLigatureBonus = 3;

// Below this a classifier has not recognized a cell.
constexpr int FairQuality = 30;

template <class TValue>
int SumOverCells(const CLetterRange& range, TValue value)
{
    int sum = 0;
    for (int i = range.first; i < range.end; i = range.Reading().NextGroup(i))
        sum += value(range.Reading().letters[i]);
    return sum;
}

// Letters that only one side has seen count for it when its word is better confirmed, and against it when worse.
int GetExtraLettersLead(const CLetterRange& extra, const CLetterRange& nothing, const CFragmentHypothesis& other)
{
    if (extra.word == nullptr || nothing.word != nullptr || extra.first >= extra.Reading().wordEnd
        || extra.end < extra.Reading().wordStart)
        return 0;
    const int level = extra.word->ConfirmationLevel();
    return level == other.Estimate().confirmationAverage
               ? 0
               : ExtraLetterWeight * extra.Count() * (level - PartlyConfirmed);
}

// A hypothesis of higher rank gains where the other one has read more bare stems.
int GetStemRank(const CFragmentHypothesis& hypothesis)
{
    switch (hypothesis.Kind()) {
    case HypothesisKind::LighterBinarization:
    case HypothesisKind::SuperThin:
        return 0;
    case HypothesisKind::DarkerBinarization:
        return static_cast<const CBinarHypothesis&>(hypothesis).Level() == SecondPassLevel ? 3 : 2;
    default:
        return 1;
    }
}

int CountExtraStems(const CLetterRange& own, const CLetterRange& other)
{
    constexpr int Weights[] = { 8, 5, 3 };
    int excess[4] = {};
    const auto classOf = [](GridId grapheme) {
        return "| I l"_grids.Has(grapheme)        ? 0
               : StickLikeGrids().Has(grapheme)   ? 1
               : NarrowShapeGrids().Has(grapheme) ? 2
                                                  : 3;
    };
    for (const CLetter& letter : other.Letters())
        ++excess[classOf(letter.grapheme)];
    for (const CLetter& letter : own.Letters())
        --excess[classOf(letter.grapheme)];
    int sum = 0;
    for (int i = 0; i < 3; ++i)
        sum += Weights[i] * std::max(excess[i], 0);
    return sum;
}

int GetCjkLead(const CLetterRange& own, const CLetterRange& other)
{
    const auto isWellFormedCjk = [](const CLetter& letter) {
        const CRecVariant& chosen = letter.Chosen();
        return chosen.Has(VariantFlag::Geometry) && chosen.geometryPenalty == 0 && chosen.quality > FairQuality
               && IsCjkNonPunctuationGrapheme(letter.grapheme);
    };
    return SumOverCells(other, isWellFormedCjk) == 0 ? CjkLetterBonus * SumOverCells(own, isWellFormedCjk) : 0;
}

// The user patterns know this side's cells, and would have known the other side's if those were what it says.
int GetCacheLead(const CLetterRange& own, const CLetterRange& other)
{
    const auto isUnexpectedlyUnknown = [&](const CLetter& letter) {
        return !letter.cell->Has(CacheReliable) && !LetterLigatureGrids().Has(letter.grapheme)
               && CacheHasGrapheme(letter.grapheme, other.word->LineFlags());
    };
    if ((own.Count() == 1 && other.Count() == 1) || !std::ranges::all_of(other.Letters(), isUnexpectedlyUnknown))
        return 0;
    const int known = SumOverCells(
        own,
        [](const CLetter& letter) {
            const GridId cached = letter.cell->Summary().cacheGrapheme;
            return letter.cell->Has(CacheReliable) && SolidShapeGrids().Has(cached) && UprightSplitClass1().Has(cached);
        });
    return Vsk::RoundDivide(AllCellsCachedBonus * known, SumOverCells(own, [](const CLetter&) { return 1; }));
}

// Without a dictionary's word for it, a cut through ink beside a white gap was hardly needed.
int GetNeedlessCutLead(const CLetterRange& own, const CLetterRange& other)
{
    if (own.Reading().IsDictionaryWord() || other.Reading().IsDictionaryWord())
        return 0;
    int cuts = 0;
    for (int i = 1; i < own.Count(); ++i) {
        const CImageRecognizer& left = *own[i - 1].cell;
        const CImageRecognizer& right = *own[i].cell;
        cuts += &left != &right && left.Has(InkAtEnd) && right.Has(InkAtStart)
                && (left.Has(HasInnerGap) || right.Has(HasInnerGap)) && NarrowStemGrids().Has(own[i - 1].grapheme)
                && !SolidShapeGrids().Has(own[i].grapheme);
    }
    return -NeedlessCutCost * cuts;
}

// A letter put together across a white gap, and cut off its neighbour through ink.
int GetOddMergeLead(const CLetterRange& own, const CLetterRange& other)
{
    const auto endsInInk = [](const CLetter& letter) { return letter.cell->Has(InkAtEnd); };
    if (std::ranges::all_of(own.Letters(), endsInInk) && std::ranges::all_of(other.Letters(), endsInInk))
        return 0;
    return -OddMergeCost * SumOverCells(own, [](const CLetter& letter) {
        return letter.Chosen().Has(VariantFlag::Merged) && letter.cell->Summary().cacheQuality < FairQuality
               && !SideBySideGrids().Has(letter.grapheme) && letter.cell->Has(HasInnerGap) && letter.cell->HasInkCut();
    });
}

// A dot that lies under its neighbour is likely a part of it.
int GetOverlappedDotPenalty(const CContextVariant& reading, int index)
{
    const CImageRecognizer& dot = *reading.letters[index].cell;
    const int middle = (dot.Box().left + dot.Box().right) / 2;
    const bool isOnBaseLine = dot.Summary().descent < dot.Summary().ascent;
    const auto overlaps = [&](int neighbour, const CGridSet& withLowEnd) {
        if (neighbour < 0 || neighbour >= reading.LetterCount())
            return false;
        const CLetter& letter = reading.letters[neighbour];
        const bool reaches = neighbour < index ? letter.cell->Box().right >= middle : letter.cell->Box().left <= middle;
        return (reaches || !letter.cell->Has(HasImage)) && (!isOnBaseLine || withLowEnd.Has(letter.grapheme));
    };
    return OverlappedDotCost * (overlaps(index - 1, "г1 E E1"_grids) + overlaps(index + 1, "s 5"_grids));
}

int GetDotsLead(const CLetterRange& own, const CLetterRange& /*other*/)
{
    int penalty = 0;
    for (int i = 0; i < own.Count(); ++i) {
        const CLetter& letter = own[i];
        if (". ,"_grids.Has(letter.grapheme))
            penalty += GetOverlappedDotPenalty(own.Reading(), own.first + i);
        if (!letter.cell->HasInkCut())
            continue;
        if (DashQuoteSlashGrids().Has(letter.grapheme))
            penalty += CutOffMarkCost;
        else if (DotCommaGrids().Has(letter.grapheme))
            penalty += letter.cell->Has(InkAtEnd) ? DotCutFromNextCost : CutOffMarkCost;
        else if (LowDoubleQuoteGrids().Has(letter.grapheme))
            penalty += CutOffLowQuoteCost;
    }
    return -penalty;
}

// The letters of a ligature touch.
int GetGappedLigatureLead(const CLetterRange& own, const CLetterRange& other)
{
    if (own.Count() < 2 || own[0].cell != own[own.Count() - 1].cell || other.Count() < 2 || other.Count() > 3)
        return 0;
    for (int i = 1; i < other.Count(); ++i) {
        const CImageRecognizer& left = *other[i - 1].cell;
        const CImageRecognizer& right = *other[i].cell;
        if (left.Has(InkAtEnd) || right.Has(InkAtStart) || !left.Has(HasImage) || !right.Has(HasImage)
            || left.Box().right >= right.Box().left)
            return 0;
    }
    return own[0].cell->Has(HasTwoInnerGaps) ? -2 * LigatureGapCost : -LigatureGapCost;
}

// One letter against two. Each rule returns what the one gains.
class CWholeAgainstPair {
public:
    CWholeAgainstPair(const CLetterRange& one, const CLetterRange& two)
        : one_(one), two_(two), whole_(one[0]), left_(two[0]), right_(two[1])
    {
    }

    int Lead() const
    {
        return TallStems() + CapitalL() + PathSlash() + RnForM() + Colon() + TrimmedMark() + UkrainianEnding()
               + GetCutLigatureValue(whole_, left_, right_) + RoundDigit() + FusedLigature();
    }

private:
    bool IsPair(const CGridSet& left, const CGridSet& right) const
    {
        return left.Has(left_.grapheme) && right.Has(right_.grapheme);
    }
    bool IsDotWith(const CGridSet& marks) const { return IsPair(marks, ". ,"_grids) || IsPair(". ,"_grids, marks); }

    int TallStems() const
    {
        const bool isTwoStems = DoubleStemLetterGrids().Has(whole_.grapheme) || whole_.grapheme == "||"_grid;
        if (!isTwoStems || whole_.cell->Box().Height() <= one_.word->LetterHeight() || !IsPair("1"_grids, StickGrids()))
            return 0;
        return left_.cell->Has(HelveticaOne) ? -TallStemsWithFlagCost : -TallStemsCost;
    }

    int CapitalL() const
    {
        const bool isBrokenL = whole_.grapheme == "L"_grid && whole_.cell->Has(HasInnerGap);
        return isBrokenL && !one_.Reading().IsDictionaryWord() && IsPair(StickOrTGrids(), "."_grids)
                   ? -BrokenCapitalLCost
                   : 0;
    }

    int PathSlash() const
    {
        const bool hasBackslash = left_.grapheme == "\\"_grid || right_.grapheme == "\\"_grid;
        return hasBackslash && two_.Reading().model->Is(ModelClass::FilePath) && "w v y u"_grids.Has(whole_.grapheme)
                   ? UncutLetterBonus
                   : 0;
    }

    int RnForM() const
    {
        if (!"m |||"_grids.Has(whole_.grapheme) || whole_.cell->Has(MergeRejected)
            || !IsPair(RShapeGrids(), NShapeGrids()))
            return 0;
        return left_.cell->Has(InkAtEnd) ? UncutLetterBonus : -UncutLetterBonus;
    }

    int Colon() const
    {
        return ": ;"_grids.Has(whole_.grapheme) && (IsDotWith("'"_grids) || IsDotWith(GeometricSymbolGrids()))
                   ? ColonBonus
                   : 0;
    }

    int TrimmedMark() const
    {
        static const CGridSet marks = "(c) (R) TM"_grids | GeometricSymbolGrids();
        return marks.Has(whole_.grapheme) && whole_.cell->Has(Reshaped) && IsDotWith(marks) ? -TrimmedMarkCost : 0;
    }

    int UkrainianEnding() const
    {
        const CBaseLanguage* language = one_.Reading().model->SingleLanguage();
        const auto offers = [](const CLetter& letter, std::u16string_view characters) {
            return letter.alternatives.find_first_of(characters) != std::u16string::npos;
        };
        const bool isEnding = one_.end == one_.Reading().wordEnd && two_.end == two_.Reading().wordEnd;
        const bool isUkrainian = language != nullptr && language == two_.Reading().model->SingleLanguage()
                                 && one_.Reading().model->GetLanguageId() == "Ukrainian"_language;
        const bool looksAlike = offers(whole_, u"иИ") && offers(left_, u"іІ") && offers(right_, u"їЇ");
        return isEnding && isUkrainian && looksAlike && IsPair(StickGrids(), StickGrids()) ? UncutLetterBonus : 0;
    }

    int RoundDigit() const
    {
        const auto isInsideNumber = [](const CLetterRange& range) {
            const CContextVariant& reading = range.Reading();
            return reading.model->IsAny({ ModelClass::Number, ModelClass::ArabicNumber })
                   && range.first > reading.wordStart && range.end < reading.wordEnd;
        };
        const bool isBrackets = IsPair("( | I l l1"_grids, ") | I l 1"_grids)
                                && (left_.grapheme == "("_grid || right_.grapheme == ")"_grid);
        return isBrackets && "0 6 9"_grids.Has(whole_.grapheme) && isInsideNumber(one_) && isInsideNumber(two_)
                   ? UncutLetterBonus
                   : 0;
    }

    int FusedLigature() const
    {
        const bool isLongCut =
            left_.cell->Summary().endCut == CutLocation::Long && right_.cell->Summary().startCut == CutLocation::Long;
        return isLongCut && LetterLigatureGrids().Has(whole_.grapheme) ? FusedLigatureBonus : 0;
    }

    const CLetterRange& one_;
    const CLetterRange& two_;
    const CLetter& whole_;
    const CLetter& left_;
    const CLetter& right_;
};

int GetWholeLetterLead(const CLetterRange& own, const CLetterRange& other)
{
    return own.Count() == 1 && other.Count() == 2 ? CWholeAgainstPair(own, other).Lead() : 0;
}

// What one side gains at a difference; the other side's gain is worked out the same way.
int GetLead(const CLetterRange& own, const CLetterRange& other, const CFragmentHypothesis& ownHypothesis,
            const CFragmentHypothesis& otherHypothesis)
{
    int lead = GetExtraLettersLead(own, other, otherHypothesis) + GetCjkLead(own, other);
    if (GetStemRank(ownHypothesis) > GetStemRank(otherHypothesis))
        lead += CountExtraStems(own, other);
    if (own.Count() > 0 && other.Count() > 0)
        for (const auto criterion : { GetCacheLead, GetNeedlessCutLead, GetOddMergeLead, GetDotsLead,
                                      GetGappedLigatureLead, GetWholeLetterLead })
            lead += criterion(own, other);
    return lead;
}

} // namespace

int CompareDifference(const CSegment& difference, const CFragmentHypothesis& a, const CFragmentHypothesis& b)
{
    return GetLead(difference[0], difference[1], a, b) - GetLead(difference[1], difference[0], b, a);
}

} // namespace Kestrel
