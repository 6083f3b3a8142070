// Choices between two ways of cutting a stretch of the line, by how natural their cuts and merges are.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/PatternEvidence.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Rules {

namespace {

// A dot within the columns of an "E" before it or of an "s" after it is a piece of that letter.
int OverlappedDotPenalty(const CContextVariant& variant, int index)
{
    constexpr int Penalty = 7;
    const CRect& dot = variant.letters[index].cell->Box();
    const int centre = (dot.left + dot.right) / 2;
    int penalty = 0;
    if (index > 0) {
        const CImageRecognizer& previous = *variant.letters[index - 1].cell;
        if ("г1 E E1"_grids.Has(previous.TopGrapheme()) && centre <= previous.Box().right)
            penalty += Penalty;
    }
    if (index + 1 < variant.LetterCount()) {
        const CImageRecognizer& next = *variant.letters[index + 1].cell;
        if ("s 5"_grids.Has(next.TopGrapheme()) && centre >= next.Box().left)
            penalty += Penalty;
    }
    return penalty;
}

int MarkCutFromInkPenalty(const CLetter& letter)
{
    if (!letter.cell->Has(CellFlag::InkAtStart) && !letter.cell->Has(CellFlag::InkAtEnd))
        return 0;
    if (DashQuoteSlashGrids().Has(letter.grapheme))
        return 3;
    if (DotCommaGrids().Has(letter.grapheme))
        return letter.cell->Has(CellFlag::InkAtEnd) ? 10 : 3;
    return LowDoubleQuoteGrids().Has(letter.grapheme) ? 15 : 0;
}

int DotsCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    return DotsPenalty(b.variant, b.first, b.last + 1) - DotsPenalty(a.variant, a.first, a.last + 1);
}

// The user patterns know the cells of one cutting, and know the letters of the other but not in its cells.
int KnownCells(const CRuleScope& scope, const CStretch& known, const CStretch& other)
{
    if (known.IsSingle() && other.IsSingle())
        return 0;
    const int distinctive = SumOverCells(
        known.Letters(),
        [](const CLetter& letter) {
            const GridId cached = letter.cell->Summary().cacheGrapheme;
            return letter.cell->Has(CellFlag::CacheReliable) && SolidShapeGrids().Has(cached)
                   && UprightSplitClass1().Has(cached);
        });
    const auto shouldBeKnown = [&](const CLetter& letter) {
        return !letter.cell->Has(CellFlag::CacheReliable) && !LetterLigatureGrids().Has(letter.grapheme)
               && CacheHasGrapheme(letter.grapheme, scope.lineFlags);
    };
    if (distinctive == 0 || !std::ranges::all_of(other.Letters(), shouldBeKnown))
        return 0;
    return Vsk::RoundDivide(10 * distinctive, SumOverCells(known.Letters(), [](const CLetter&) { return 1; }));
}

// The cuts of the other reading are held against it, unless this one admits that there are two letters.
int UnlikelyCuts(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    const bool holdsTwoLetters =
        stretch.IsLigature() || std::ranges::any_of(stretch.Letters(), [](const CLetter& letter) {
            return letter.cell->Has(CellFlag::MergeRejected);
        });
    return holdsTwoLetters ? 0 : SumCutPenalties(other.variant, other.first, other.last + 1);
}

// Without a dictionary's word, narrow shapes that were cut through ink and pieced together are not believed.
int NotSpelledCuts(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    if (stretch.variant.IsDictionaryWord() || other.variant.IsDictionaryWord())
        return 0;
    int penalty = 0;
    for (int i = stretch.first; i < stretch.last; i = stretch.variant.NextGroup(i)) {
        const CImageRecognizer& left = *stretch.variant.letters[i].cell;
        const CImageRecognizer& right = *stretch.variant.letters[stretch.variant.NextGroup(i)].cell;
        if (left.Has(CellFlag::InkAtEnd) && right.Has(CellFlag::InkAtStart)
            && (left.Has(CellFlag::HasInnerGap) || right.Has(CellFlag::HasInnerGap))
            && NarrowStemGrids().Has(left.TopGrapheme()) && !SolidShapeGrids().Has(right.TopGrapheme()))
            penalty += 3;
    }
    return -penalty;
}

// A letter that is glued across a gap while being torn from its neighbour.
int MergeCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    const auto isCutThroughInk = [](const CStretch& stretch) {
        return std::ranges::all_of(stretch.variant.Letters(stretch.first, stretch.last),
                                   [](const CLetter& letter) { return letter.cell->Has(CellFlag::InkAtEnd); });
    };
    const auto penalty = [](const CLetter& letter) {
        const CImageRecognizer& cell = *letter.cell;
        return 10
               * (letter.Chosen().Has(VariantFlag::Merged) && cell.Summary().cacheQuality < 30
                  && !SideBySideGrids().Has(letter.grapheme) && cell.Has(CellFlag::HasInnerGap)
                  && (cell.Has(CellFlag::InkAtStart) || cell.Has(CellFlag::InkAtEnd)));
    };
    return isCutThroughInk(a) && isCutThroughInk(b)
               ? 0
               : SumOverCells(b.Letters(), penalty) - SumOverCells(a.Letters(), penalty);
}

// The other cutting has lost a dot or an ascender that this one explains.
int ExplainedTops(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    if (stretch.IsSingle() || (other.IsSingle() && SideBySideGrids().Has(other.First().grapheme)))
        return 0;
    std::optional<int> otherTop;
    for (const CLetter& letter : other.Letters())
        if (const CRect& box = letter.cell->Box(); !box.IsEmpty())
            otherTop = std::min(box.top, otherTop.value_or(box.top));
    int sum = 0;
    for (const CLetter& letter : stretch.Letters()) {
        if (letter.cell->Box().IsEmpty() || letter.cell->Box().top >= otherTop)
            continue;
        const bool isDotted = AccentedStickGrids().Has(letter.grapheme);
        if (!other.IsSingle() && isDotted)
            return 15;
        if (other.IsSingle() && !letter.cell->Has(CellFlag::TouchesLineTop))
            sum += isDotted ? 15 : StickOrTGrids().Has(letter.grapheme) ? 7 : 0;
    }
    return sum;
}

// Cells that were trimmed to fit.
int FilterCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    const auto trimmed = [](const CStretch& stretch) {
        return std::ranges::count_if(stretch.Letters(),
                                     [](const CLetter& letter) { return letter.cell->Has(CellFlag::Reshaped); });
    };
    return a.IsSingle() && b.IsSingle() ? 0 : 2 * (trimmed(b) - trimmed(a));
}

int UnknownsCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    const auto isSpelled = [](const CStretch& stretch) {
        return stretch.variant.IsDictionaryWord() && stretch.first < stretch.variant.wordEnd
               && stretch.last >= stretch.variant.wordStart;
    };
    const auto unknowns = [](const CStretch& stretch) -> int {
        return std::ranges::count_if(stretch.Letters(),
                                     [](const CLetter& letter) { return letter.Offers(Unicode::UnknownSymbol); });
    };
    if (isSpelled(a) || isSpelled(b) || unknowns(a) + unknowns(b) == 0)
        return 0;
    if (unknowns(a) != unknowns(b))
        return 50 * (unknowns(b) - unknowns(a));
    return 25 * ((a.Letters().size() > b.Letters().size()) - (a.Letters().size() < b.Letters().size()));
}

// Among ideographs, a cell of just the right size for one is no pair of European letters.
int CjkEuroCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    if (!CurrentParams().languages.cjk)
        return 0;
    const auto isWellSized = [](const CLetter& letter) {
        const CRecVariant& chosen = letter.Chosen();
        return IsCjkUnambiguousGrapheme(letter.grapheme) && chosen.Has(VariantFlag::Geometry) && chosen.quality > 30
               && chosen.geometryPenalty == 0;
    };
    const int inA = SumOverCells(a.Letters(), isWellSized);
    const int inB = SumOverCells(b.Letters(), isWellSized);
    return inA == 0 || inB == 0 ? 4 * (inA - inB) : 0;
}

// The letters of a ligature touch.
int LettersApartOverLigature(const CRuleScope&, const CStretch& letters, const CStretch& ligature)
{
    const auto touch = [](const CLetter& left, const CLetter& right) {
        const CImageRecognizer& x = *left.cell;
        const CImageRecognizer& y = *right.cell;
        return x.Has(CellFlag::InkAtEnd) || y.Has(CellFlag::InkAtStart) || x.Box().IsEmpty() || y.Box().IsEmpty()
               || x.Box().right >= y.Box().left;
    };
    const std::span<const CLetter> cells = letters.Letters();
    if (!ligature.IsLigature() || cells.size() < 2 || cells.size() > 3
        || std::ranges::adjacent_find(cells, touch) != cells.end())
        return 0;
    return ligature.First().cell->Has(CellFlag::HasTwoInnerGaps) ? 10 : 5;
}

// "h" against "li", by the height of the second stem.
int HOverLi(const CRuleScope& scope, const CStretch& h, const CStretch& other)
{
    const std::span<const CLetter> stems = other.Letters();
    if (h.First().cell->TopGrapheme() != "h"_grid || h.first != other.first || h.Letters().size() > 2
        || stems.size() < 2 || stems.size() > 3 || !StickOrTGrids().Has(stems[0].cell->TopGrapheme()))
        return 0;
    const CImageRecognizer& second = *stems[1].cell;
    const bool isDotted = AccentedStickGrids().Has(second.TopGrapheme());
    if (!isDotted && !StickGrids().Has(second.TopGrapheme()))
        return 0;
    if (5 * second.Summary().ascent <= 4 * scope.fragment.LetterHeight())
        return 6;
    return isDotted && !second.Has(CellFlag::TouchesLineTop) ? -6 : 0;
}

// The hook of an "f" belongs to it.
int WiderSmallF(const CRuleScope&, const CStretch& wide, const CStretch& other)
{
    return 4
           * (wide.IsPair() && other.IsPair() && wide.First().grapheme == "f"_grid && other.First().grapheme == "f"_grid
              && wide.First().cell->Summary().endPosition > other.First().cell->Summary().endPosition);
}

// Two marks that lie on a diagonal, but far apart, are no slash.
int MarksOverSlash(const CRuleScope&, const CStretch& marks, const CStretch& other)
{
    const std::span<const CLetter> letters = other.Letters();
    const auto slash =
        std::ranges::find_if(letters, [](const CLetter& letter) { return SlashGrids().Has(letter.grapheme); });
    if (!marks.IsPair() || slash == letters.end())
        return 0;
    const CRect& whole = slash->cell->Box();
    const CRect& left = marks.First().cell->Box();
    const CRect& right = marks.Last().cell->Box();
    const int rise = slash->grapheme == "/"_grid ? left.top - right.bottom : right.top - left.bottom;
    return 5
           * (!left.IsEmpty() && !right.IsEmpty() && right.left - left.right >= std::max(3, whole.Width() / 4)
              && rise >= std::max(3, whole.Height() / 3));
}

} // namespace

int DotsPenalty(const CContextVariant& variant, int from, int to)
{
    int penalty = 0;
    for (int i = from; i < to; i = variant.NextGroup(i)) {
        penalty += MarkCutFromInkPenalty(variant.letters[i]);
        if (". ,"_grids.Has(variant.letters[i].grapheme))
            penalty += OverlappedDotPenalty(variant, i);
    }
    return penalty;
}

std::span<const StretchRule> CutCompares()
{
    static constexpr StretchRule Table[] = {
        BothWays<KnownCells>,
        BothWays<UnlikelyCuts>,
        BothWays<NotSpelledCuts>,
        MergeCompare,
        DotsCompare,
        BothWays<ExplainedTops>,
        FilterCompare,
        UnknownsCompare,
        CjkEuroCompare,
        BothWays<LettersApartOverLigature>,
        BothWays<HOverLi>,
        BothWays<WiderSmallF>,
        BothWays<MarksOverSlash>,
    };
    return Table;
}

} // namespace Kestrel::Rules
