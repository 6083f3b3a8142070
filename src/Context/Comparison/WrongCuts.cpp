/*
 * Scores the signs that a stretch of ink was cut in the wrong places, in points for or against one
 * way of cutting it. One group of functions looks at runs of letters: known cells, needless cuts,
 * odd merges, stray dots, gapped ligatures and ideographs. GetPairLead instead sets one letter
 * against two and adds up the small sign functions above it. Costs are positive constants that are
 * negated on the way out. The Rivals argument decides whether a shape is taken from the cell's
 * best answer or from the reading's own. Nothing but constant tables is kept between calls.
 */
#include "Context/Comparison/WrongCuts.h"

#include "Context/Analyzer/PatternEvidence.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Models/Model.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel {

namespace {

using enum CellFlag;

// What each sign is worth, in points of a reading's score.
constexpr int AllCellsKnownBonus = 10;
constexpr int NeedlessCutCost = 3;
constexpr int OddMergeCost = 10;
constexpr int OverlappedDotCost = 7;
constexpr int CutOffMarkCost = 3;
// A dot with ink across its end costs more than one with ink only at its start.
constexpr int DotCutFromNextCost = 10;
constexpr int CutOffLowQuoteCost = 15;
constexpr int LigatureGapCost = 5;
// For two letters against one.
constexpr int TallStemsBonus = 4;
// Used in place of TallStemsBonus, not on top of it.
constexpr int TallStemsWithFlagBonus = 12;
constexpr int BrokenCapitalLBonus = 2;
constexpr int UncutLetterCost = 5;
constexpr int BrokenColonCost = 10;
constexpr int TrimmedMarkBonus = 10;
constexpr int BeheadedLigatureCost = 10;
constexpr int FusedLigatureCost = 3;

// Below this a classifier has not recognized a cell.
constexpr int FairQuality = 30;

// Readings may take any answer of a cell that they share, so there the best one says what the cell looks like.
GridId ShapeOf(const CLetter& letter, Rivals rivals)
{
    return rivals == Rivals::Readings ? letter.cell->TopGrapheme() : letter.grapheme;
}

// A dot within the columns of an "E" before it or of an "s" after it is a piece of that letter. In a hypothesis, a
// mark that hangs below the line may be a piece of any letter.
int GetOverlappedDotPenalty(const CContextVariant& reading, int index, Rivals rivals)
{
    // Adds 7 for each side on which a neighbour claims the dot, so the result is 0, 7 or 14.
    const CImageRecognizer& dot = *reading.letters[index].cell;
    const int middle = (dot.Box().left + dot.Box().right) / 2;
    // The mark must reach at least as far below the line as above it.
    const bool mayBeOfAny = rivals == Rivals::Hypotheses && dot.Summary().descent >= dot.Summary().ascent;
    const auto overlaps = [&](int neighbour, const CGridSet& withLowEnd) {
        if (neighbour < 0 || neighbour >= reading.LetterCount())
            return false;
        const CLetter& letter = reading.letters[neighbour];
        // Only the edge that faces the dot is tested, against the dot's middle. A dot in columns
        // 40 to 44 has its middle at 42, so an "E" that ends at 43 covers it. A neighbour without
        // an image has no usable box and is taken to reach.
        const bool reaches = neighbour < index ? letter.cell->Box().right >= middle : letter.cell->Box().left <= middle;
        return (reaches || !letter.cell->Has(HasImage)) && (mayBeOfAny || withLowEnd.Has(ShapeOf(letter, rivals)));
    };
    return OverlappedDotCost * (overlaps(index - 1, "г1 E E1"_grids) + overlaps(index + 1, "s 5"_grids));
}

int GetCutOffMarkPenalty(const CLetter& mark)
{
    // A mark with white on both sides was not cut off anything.
    if (!mark.cell->Has(InkAtStart) && !mark.cell->Has(InkAtEnd))
        return 0;
    if (DashQuoteSlashGrids().Has(mark.grapheme))
        return CutOffMarkCost;
    // Ink at the end is tested first, so a dot with ink on both sides pays the higher price of 10.
    if (DotCommaGrids().Has(mark.grapheme))
        return mark.cell->Has(InkAtEnd) ? DotCutFromNextCost : CutOffMarkCost;
    return LowDoubleQuoteGrids().Has(mark.grapheme) ? CutOffLowQuoteCost : 0;
}

// The dot or comma may stand on either side of the mark.
bool IsDotWith(const CSplitLetter& split, const CGridSet& marks)
{
    const auto isPair = [&](const CGridSet& lefts, const CGridSet& rights) {
        return lefts.Has(split.left.grapheme) && rights.Has(split.right.grapheme);
    };
    return isPair(marks, ". ,"_grids) || isPair(". ,"_grids, marks);
}

// "11" against a tall "n".
int TallStems(const CSplitLetter& split, Rivals rivals)
{
    const CImageRecognizer& cell = *split.whole.cell;
    // Readings are measured by the ascent above the line against the reference height, hypotheses
    // by the height of the box against the x-height.
    const bool isTall = rivals == Rivals::Readings ? cell.Summary().ascent > split.word.ReferenceHeight()
                                                   : cell.Box().Height() > split.word.XHeight();
    // The left half must look like a "1", while any stick will do for the right one.
    if (!isTall || !HasTwoStems(ShapeOf(split.whole, rivals)) || ShapeOf(split.left, rivals) != "1"_grid
        || !StickGrids().Has(ShapeOf(split.right, rivals)))
        return 0;
    return split.left.cell->Has(HelveticaOne) ? TallStemsWithFlagBonus : TallStemsBonus;
}

// "l." against "L".
int BrokenCapitalL(const CSplitLetter& split)
{
    // The condition turns into 0 or 1, so the product is either nothing or the full amount. The
    // signs below are written the same way.
    return BrokenCapitalLBonus
           * (!split.IsWholeSpelled() && split.Is("L"_grids, StickOrTGrids(), "."_grids) && split.HasGap());
}

// A path must not be made by cutting a backslash out of a "w".
int CutOutBackslash(const CSplitLetter& split)
{
    // The backslash may be either half, and the price applies only where the model of the pair is
    // a file path.
    return -UncutLetterCost
           * (split.pairReading.model->Is(ModelClass::FilePath) && "w v y u"_grids.Has(split.whole.grapheme)
              && (split.left.grapheme == "\\"_grid || split.right.grapheme == "\\"_grid));
}

int RnForM(const CSplitLetter& split)
{
    // A whole that itself looks like two letters is left undecided.
    if (!split.Is("m |||"_grids, RShapeGrids(), NShapeGrids()) || split.whole.cell->Has(LooksLikeTwo))
        return 0;
    // The one sign that can go both ways: ink across the end of the "r" speaks against the pair, a
    // clean end speaks for it, by 5 points each.
    return split.left.cell->Has(InkAtEnd) ? -UncutLetterCost : UncutLetterCost;
}

// "'." against ":".
int BrokenColon(const CSplitLetter& split)
{
    // The marks may come in either order, and a geometric symbol may take the place of the
    // apostrophe.
    return -BrokenColonCost
           * (": ;"_grids.Has(split.whole.grapheme)
              && (IsDotWith(split, "'"_grids) || IsDotWith(split, GeometricSymbolGrids())));
}

// The full stop under a trademark sign is no dust.
int TrimmedMark(const CSplitLetter& split)
{
    // Combined once, at the first call. The same set serves for the whole and for the mark that is
    // left beside the dot.
    static const CGridSet signs = "(c) (R) TM"_grids | GeometricSymbolGrids();
    return TrimmedMarkBonus
           * (signs.Has(split.whole.grapheme) && split.whole.cell->Has(Reshaped) && IsDotWith(split, signs));
}

// Two endings of Ukrainian nouns, of which the one with dots would have shown them.
int UkrainianEnding(const CSplitLetter& split)
{
    // Holds only at the very end of the word. With the whole at index 5 its word must end at 6,
    // and with the left half at 5 the pair's word must end at 7, since wordEnd is one past the
    // last letter.
    return -UncutLetterCost
           * (split.whole.Offers("_и _И"_symbols) && split.left.Offers("_I _i"_symbols)
              && split.right.Offers("_i: _I:"_symbols) && StickGrids().Has(split.left.grapheme)
              && StickGrids().Has(split.right.grapheme) && split.wholeIndex + 1 == split.wholeReading.wordEnd
              && split.leftIndex + 2 == split.pairReading.wordEnd
              && split.wholeReading.IsInLanguage("Ukrainian"_language)
              && split.pairReading.IsInLanguage("Ukrainian"_language));
}

// The second half of a ligature was trimmed to pass for a letter.
int BeheadedLigature(const CSplitLetter& split)
{
    // The right half must begin at a greater top than the whole, which shows that rows were taken
    // off it. The left half must not begin before the whole.
    const int top = split.whole.cell->Box().top;
    return -BeheadedLigatureCost
           * (split.whole.IsLigature() && split.left.cell->Has(InkAtEnd) && split.right.cell->Has(InkAtStart)
              && split.right.cell->Has(Reshaped) && top <= split.left.cell->Box().top
              && top < split.right.cell->Box().top);
}

// "1()5" is a number with a broken zero.
int BracketsInNumber(const CSplitLetter& split)
{
    // Something must stand on both sides inside the number, and `end` is one past the last letter.
    // In "1()5" the pair runs from 1 to 3 within 0 to 4; in "105" the zero runs from 1 to 2 within
    // 0 to 3.
    const auto isInsideNumber = [](const CContextVariant& reading, int first, int end) {
        return IsNumberWord(reading) && first > reading.wordStart && end < reading.wordEnd;
    };
    // At least one half must be a real bracket. Two sticks alone could be digits of the number.
    return -UncutLetterCost
           * (split.Is("0 6 9"_grids, "( | I l l1"_grids, ") | I l 1"_grids)
              && (split.left.grapheme == "("_grid || split.right.grapheme == ")"_grid)
              && isInsideNumber(split.wholeReading, split.wholeIndex, split.wholeIndex + 1)
              && isInsideNumber(split.pairReading, split.leftIndex, split.leftIndex + 2));
}

// "æ", whose halves share a long stroke.
int FusedLigature(const CSplitLetter& split)
{
    // Both cells must call the cut between them long, seen from the left half's end and the right
    // half's start.
    return -FusedLigatureCost
           * (LetterLigatureGrids().Has(split.whole.grapheme) && split.left.cell->Summary().endCut == CutLocation::Long
              && split.right.cell->Summary().startCut == CutLocation::Long);
}

} // namespace

int GetKnownCellsLead(std::span<const CLetter> own, std::span<const CLetter> other, TextTypes lineFlags)
{
    // The cached shape itself must be solid and upright, not only reliable, to say anything about
    // the cut.
    const auto isDistinctive = [](const CLetter& letter) {
        const GridId cached = letter.cell->Summary().cacheGrapheme;
        return letter.cell->Has(CacheReliable) && SolidShapeGrids().Has(cached) && UprightSplitClass1().Has(cached);
    };
    // The other side's cell was not recognized, although the cache does hold its grapheme for this
    // kind of line. Ligatures do not qualify.
    const auto shouldBeKnown = [&](const CLetter& letter) {
        return !letter.cell->Has(CacheReliable) && !LetterLigatureGrids().Has(letter.grapheme)
               && CacheHasGrapheme(letter.grapheme, lineFlags);
    };
    const int known = SumOverCells(own, isDistinctive);
    // One letter on the other side that need not have been known cancels the lead. A known cell
    // also means that the divisor below is not zero.
    if (known == 0 || !std::ranges::all_of(other, shouldBeKnown))
        return 0;
    // The bonus is scaled by the share of known cells: two out of four earn 5 of the 10 points.
    return Vsk::RoundDivide(AllCellsKnownBonus * known, SumOverCells(own, [](const CLetter&) { return 1; }));
}

int GetNeedlessCutsLead(std::span<const CLetter> own, Rivals rivals)
{
    int cuts = 0;
    for (size_t i = 1; i < own.size(); ++i) {
        const CImageRecognizer& left = *own[i - 1].cell;
        const CImageRecognizer& right = *own[i].cell;
        // Two letters may share a cell, and then there is no cut between them. Otherwise ink must
        // cross the cut from both sides, one of the cells must hold a gap that could have been
        // used, the left shape must be a narrow stem and the right one not solid.
        cuts += &left != &right && left.Has(InkAtEnd) && right.Has(InkAtStart)
                && (left.Has(HasInnerGap) || right.Has(HasInnerGap))
                && NarrowStemGrids().Has(ShapeOf(own[i - 1], rivals))
                && !SolidShapeGrids().Has(ShapeOf(own[i], rivals));
    }
    return -NeedlessCutCost * cuts;
}

int GetOddMergeLead(std::span<const CLetter> own, std::span<const CLetter> other, Rivals rivals)
{
    // The last cells of two readings end at the same cut, so they say nothing.
    const auto isCutThroughInk = [&](std::span<const CLetter> letters) {
        // Among readings the last cell is dropped by subtracting the comparison, which counts as
        // 1. The span must then not be empty. Hypotheses are tested to their last cell.
        return std::ranges::all_of(letters.first(letters.size() - (rivals == Rivals::Readings)),
                                   [](const CLetter& letter) { return letter.cell->Has(InkAtEnd); });
    };
    // Where both sides cut through ink at every cut that counts, a torn neighbour tells nothing
    // about either.
    if (isCutThroughInk(own) && isCutThroughInk(other))
        return 0;
    // Each merged cell costs 10 if the cache hardly knows it, its shape is not one of separate
    // parts, a gap runs inside it and ink crosses at least one of its ends.
    return -OddMergeCost * SumOverCells(own, [](const CLetter& letter) {
        const CImageRecognizer& cell = *letter.cell;
        return letter.Chosen().Has(VariantFlag::Merged) && cell.Summary().cacheQuality < FairQuality
               && !SideBySideGrids().Has(letter.grapheme) && cell.Has(HasInnerGap)
               && (cell.Has(InkAtStart) || cell.Has(InkAtEnd));
    });
}

int GetDotsLead(const CContextVariant& reading, int from, int to, Rivals rivals)
{
    int penalty = 0;
    // Steps by groups, so that letters which belong together are judged once, by the first of
    // them.
    for (int i = from; i < to; i = reading.NextGroup(i)) {
        // A dot can pay twice. With ink at its end and an "E" above it, it costs 10 and 7, and the
        // lead is -17.
        penalty += GetCutOffMarkPenalty(reading.letters[i]);
        if (". ,"_grids.Has(reading.letters[i].grapheme))
            penalty += GetOverlappedDotPenalty(reading, i, rivals);
    }
    return -penalty;
}

int GetGappedLigatureLead(const CImageRecognizer& ligature, std::span<const CLetter> letters)
{
    // In doubt two letters touch: ink at the shared cut, a missing image or boxes that meet or
    // overlap are each enough.
    const auto touch = [](const CLetter& a, const CLetter& b) {
        const CImageRecognizer& left = *a.cell;
        const CImageRecognizer& right = *b.cell;
        return left.Has(InkAtEnd) || right.Has(InkAtStart) || !left.Has(HasImage) || !right.Has(HasImage)
               || left.Box().right >= right.Box().left;
    };
    // A ligature is set against two or three letters, and one touching pair among them is enough
    // to drop the sign.
    if (letters.size() < 2 || letters.size() > 3 || std::ranges::adjacent_find(letters, touch) != letters.end())
        return 0;
    // Two gaps inside the ligature's own cell double the cost, from 5 to 10.
    return ligature.Has(HasTwoInnerGaps) ? -2 * LigatureGapCost : -LigatureGapCost;
}

int GetIdeographsLead(std::span<const CLetter> own, std::span<const CLetter> other, Rivals rivals)
{
    if (!CurrentParams().languages.cjk)
        return 0;
    // The geometry must have been checked and found without penalty, and the quality must be above
    // 30. Among readings the ideograph must also be one that cannot be taken for something else.
    const auto isWellFormed = [&](const CLetter& letter) {
        const CRecVariant& chosen = letter.Chosen();
        return chosen.Has(VariantFlag::Geometry) && chosen.geometryPenalty == 0 && chosen.quality > FairQuality
               && (rivals == Rivals::Readings ? IsCjkUnambiguousGrapheme(letter.grapheme)
                                              : IsCjkNonPunctuationGrapheme(letter.grapheme));
    };
    const int weight = rivals == Rivals::Readings ? 4 : 5;
    // A single well-formed ideograph on the other side cancels the lead. Otherwise three of them
    // earn 12 points among readings and 15 among hypotheses.
    return SumOverCells(other, isWellFormed) == 0 ? weight * SumOverCells(own, isWellFormed) : 0;
}

int GetPairLead(const CSplitLetter& split, Rivals rivals)
{
    // Called apart because it alone needs to know the rivals. The functions in the list must share
    // one signature, and a new sign counts only once it is added there. Signs for and against may
    // cancel out.
    int sum = TallStems(split, rivals);
    for (const auto sign : { BrokenCapitalL, CutOutBackslash, RnForM, BrokenColon, TrimmedMark, UkrainianEnding,
                             BeheadedLigature, BracketsInNumber, FusedLigature })
        sum += sign(split);
    return sum;
}

bool HasTwoStems(GridId grapheme)
{
    return grapheme == "||"_grid || DoubleStemLetterGrids().Has(grapheme);
}

} // namespace Kestrel
