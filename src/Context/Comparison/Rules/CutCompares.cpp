// Choices between two ways of cutting a stretch of the line, by how natural their cuts and merges are.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Comparison/WrongCuts.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Rules {

namespace {

int DotsCompare(const CRuleScope&, const CStretch& stretch, const CStretch&)
{
    return GetDotsLead(stretch.variant, stretch.first, stretch.last + 1, Rivals::Readings);
}

int KnownCells(const CRuleScope& scope, const CStretch& known, const CStretch& other)
{
    // Two single cells are not a choice between cuttings, so the rule keeps silent.
    return known.IsSingle() && other.IsSingle() ? 0
                                                : GetKnownCellsLead(known.Letters(), other.Letters(), scope.lineFlags);
}

// The cuts of the other reading are held against it, unless this one admits that there are two letters.
int UnlikelyCuts(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    const bool holdsTwoLetters =
        stretch.IsLigature() || std::ranges::any_of(stretch.Letters(), [](const CLetter& letter) {
            return letter.cell->Has(CellFlag::LooksLikeTwo);
        });
    // The other's penalties are returned as this reading's gain. They are 0 when the other stretch
    // is a single cell, since it has no cut inside.
    return holdsTwoLetters ? 0 : SumCutPenalties(other.variant, other.first, other.last + 1);
}

int NotSpelledCuts(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    // One dictionary word on either side is enough to silence the rule, for then the spelling
    // explains the cuts.
    return stretch.variant.IsDictionaryWord() || other.variant.IsDictionaryWord()
               ? 0
               : GetNeedlessCutsLead(stretch.Letters(), Rivals::Readings);
}

int MergeCompare(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    return GetOddMergeLead(stretch.Letters(), other.Letters(), Rivals::Readings);
}

// The other cutting has lost a dot or an ascender that this one explains.
int ExplainedTops(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    // A single cell has no separate part that could explain a lost top, and a single grapheme from
    // the side-by-side set is left in peace.
    if (stretch.IsSingle() || (other.IsSingle() && SideBySideGrids().Has(other.First().grapheme)))
        return 0;
    // Smaller values lie higher, so this is the highest ink of the other cutting. It stays unset
    // when all its boxes are empty.
    std::optional<int> otherTop;
    for (const CLetter& letter : other.Letters())
        if (const CRect& box = letter.cell->Box(); !box.IsEmpty())
            otherTop = std::min(box.top, otherTop.value_or(box.top));
    int sum = 0;
    for (const CLetter& letter : stretch.Letters()) {
        // Only letters rising above the other's ink count. Any number compares as not less than an
        // unset optional, so without a top to compare with every letter is skipped and the sum is
        // 0.
        if (letter.cell->Box().IsEmpty() || letter.cell->Box().top >= otherTop)
            continue;
        const bool isDotted = AccentedStickGrids().Has(letter.grapheme);
        // Against several cells one accented stick settles the matter at a flat 15, even if it
        // touches the line top.
        if (!other.IsSingle() && isDotted)
            return 15;
        // Against a single cell the evidence adds up: an accented stick and a plain one, both
        // above the other's top and clear of the line top, give 15 + 7 = 22.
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
    // Each trimmed cell costs 2, so one in `a` against three in `b` gives `a` a lead of 4.
    return a.IsSingle() && b.IsSingle() ? 0 : 2 * (trimmed(b) - trimmed(a));
}

int UnknownsCompare(const CRuleScope&, const CStretch& a, const CStretch& b)
{
    // True when the stretch overlaps the word part of a dictionary reading; a stretch wholly in
    // the punctuation around it does not count as spelled.
    const auto isSpelled = [](const CStretch& stretch) {
        return stretch.variant.IsDictionaryWord() && stretch.first < stretch.variant.wordEnd
               && stretch.last >= stretch.variant.wordStart;
    };
    const auto unknowns = [](const CStretch& stretch) -> int {
        return std::ranges::count_if(stretch.Letters(),
                                     [](const CLetter& letter) { return letter.Offers(Unicode::UnknownSymbol); });
    };
    // A spelled stretch on either side silences the rule, as does the lack of unknown symbols on
    // both.
    if (isSpelled(a) || isSpelled(b) || unknowns(a) + unknowns(b) == 0)
        return 0;
    if (unknowns(a) != unknowns(b))
        return 50 * (unknowns(b) - unknowns(a));
    // With equally many unknowns the cutting into more letters gains 25, whatever the difference
    // in length.
    return 25 * ((a.Letters().size() > b.Letters().size()) - (a.Letters().size() < b.Letters().size()));
}

int CjkEuroCompare(const CRuleScope&, const CStretch& stretch, const CStretch& other)
{
    return GetIdeographsLead(stretch.Letters(), other.Letters(), Rivals::Readings);
}

int LigatureWithGap(const CRuleScope&, const CStretch& ligature, const CStretch& letters)
{
    return ligature.IsLigature() ? GetGappedLigatureLead(*ligature.First().cell, letters.Letters()) : 0;
}

// "h" against "li", by the height of the second stem.
int HOverLi(const CRuleScope& scope, const CStretch& h, const CStretch& other)
{
    const std::span<const CLetter> stems = other.Letters();
    // Both stretches must start at the same letter index, and the other must begin with a stick or
    // a "t"; otherwise the two are not rivals of this kind.
    if (h.First().cell->TopGrapheme() != "h"_grid || h.first != other.first || h.Letters().size() > 2
        || stems.size() < 2 || stems.size() > 3 || !StickOrTGrids().Has(stems[0].cell->TopGrapheme()))
        return 0;
    const CImageRecognizer& second = *stems[1].cell;
    const bool isDotted = AccentedStickGrids().Has(second.TopGrapheme());
    if (!isDotted && !StickGrids().Has(second.TopGrapheme()))
        return 0;
    // A second stem of at most four fifths of the x-height speaks for "h": with an x-height of 20,
    // an ascent of 16 does and 17 does not. This is tested before the dot, so even an accented
    // stem that low counts for "h".
    if (5 * second.Summary().ascent <= 4 * scope.fragment.XHeight())
        return 6;
    return isDotted && !second.Has(CellFlag::TouchesLineTop) ? -6 : 0;
}

// The hook of an "f" belongs to it.
int WiderSmallF(const CRuleScope&, const CStretch& wide, const CStretch& other)
{
    // Of two pairs that both begin with "f", the one whose first cell reaches further right gains
    // 4; equal ends give nothing.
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
    // For "/" the left mark must lie wholly below the right one, for the other slashes wholly
    // above it. The rise is the empty height between them, negative when they overlap.
    const int rise = slash->grapheme == "/"_grid ? left.top - right.bottom : right.top - left.bottom;
    // Small slashes are held to a floor of 3. For a slash 20 wide and 30 high the marks must be at
    // least 5 apart sideways and 10 in height.
    return 5
           * (!left.IsEmpty() && !right.IsEmpty() && right.left - left.right >= std::max(3, whole.Width() / 4)
              && rise >= std::max(3, whole.Height() / 3));
}

} // namespace

std::span<const StretchRule> CutCompares()
{
    // Rules that argue for one stretch against the other are wrapped in BothWays; FilterCompare
    // and UnknownsCompare weigh both sides themselves and stand bare.
    static constexpr StretchRule Table[] = {
        BothWays<KnownCells>,
        BothWays<UnlikelyCuts>,
        BothWays<NotSpelledCuts>,
        BothWays<MergeCompare>,
        BothWays<DotsCompare>,
        BothWays<ExplainedTops>,
        FilterCompare,
        UnknownsCompare,
        BothWays<CjkEuroCompare>,
        BothWays<LigatureWithGap>,
        BothWays<HOverLi>,
        BothWays<WiderSmallF>,
        BothWays<MarksOverSlash>,
    };
    return Table;
}

} // namespace Kestrel::Rules
