// Choices between one letter and the two that it can fall apart into, such as "m" and "rn". Each rule says how much
// speaks for the two; a negative answer speaks for the one.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Comparison/WrongCuts.h"
#include "Context/Models/Model.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Platform/Vsk/Setup.h"

namespace Kestrel::Rules {

namespace {

// While this is true, SuspiciousMergeCompare gives nothing, even for a cell that looks like two.
const Vsk::CCacheSetup<bool> DontUseSuspiciousMergeCompare("Kestrel\\Context", "DontUseSuspiciousMergeCompare", true);

// Holds references only, so it must not outlive the call of PairOverSingle that builds it on the
// stack for the rules to read.
struct CSplit : CSplitLetter {
    const CRuleScope& scope;
    const CStretch& single;
    const CStretch& pair;
};

bool IsStem(GridId grid)
{
    return StickOrTGrids().Has(grid) || AccentedStickGrids().Has(grid);
}

// How far the two-stemmed letter rises above a small letter just before it, which an "n" or a "u" would not.
int RiseAboveNeighbour(const CSplit& split)
{
    constexpr int Weight = 35;
    const CContextVariant& variant = split.single.variant;
    // The letter before must belong to the same word, so the first letter of a word has no
    // neighbour to be measured against.
    if (split.single.first <= variant.wordStart || split.single.first >= variant.wordEnd)
        return 0;
    const CLetter& neighbour = variant.letters[split.single.first - 1];
    const CCellSummary& before = neighbour.cell->Summary();
    const CRect& box = split.whole.cell->Box();
    const int height = split.scope.ReferenceHeight(split.single.record);
    // A neighbour more than half the reference height away is too far off to compare with. The
    // test for empty boxes also keeps the height from being zero in the division below.
    if (box.IsEmpty() || before.box.IsEmpty() || 2 * (box.left - before.box.right) > height)
        return 0;

    const auto isAlwaysSmall = [&](CGeometryDescription CGeometryRecord::*edge) {
        // One translation with a taller top is enough to distrust the neighbour, since its height
        // then proves nothing about the small letters.
        return std::ranges::all_of(
            split.scope.analyzer.TranslationTable().GetTranslations(neighbour.Chosen().grid),
            [&](const CTranslation& t) { return t.geometry->*edge == Geometry::SmallTop; });
    };
    // A rise of one pixel is taken as noise. A rise of 6 in a box 30 high gives 35 * 6 / 30 = 7.
    const auto weigh = [&](int rise) { return rise > 1 ? Weight * rise / box.Height() : 0; };
    const int rise = before.box.top - box.top;
    int sum = isAlwaysSmall(&CGeometryRecord::top) ? weigh(rise) : 0;
    // A second chance through the neighbour's upper step, when that lies within a fifth of the
    // reference height. The rise is then measured from the step, and the evidence counts for half.
    if (std::abs(before.upperStep - height) <= height / 5 && isAlwaysSmall(&CGeometryRecord::alternativeTop))
        sum += weigh(rise + before.ascent - before.upperStep) / 2;
    return sum;
}

int TwoStemCompare(const CSplit& split)
{
    if (split.IsWholeSpelled() || !HasTwoStems(split.whole.grapheme) || !IsStem(split.left.grapheme)
        || !IsStem(split.right.grapheme))
        return 0;
    int forGap = 0;
    // A gap in a "U" normally gives 3 to the two letters. If the left one is "l1", the gap is
    // worth a single point, and that only in italics.
    if ("U u1"_grids.Has(split.whole.grapheme) && split.HasGap())
        forGap = split.left.grapheme != "l1"_grid ? 3 : split.scope.lineFlags.Has(TextType::Italic);
    return forGap + RiseAboveNeighbour(split);
}

int RomanIISansSerifCompare(const CSplit& split)
{
    const GridId stem = split.left.cell->TopGrapheme();
    // Both halves must show the same stem, so a "|" beside an "I" does not count.
    return 4
           * (split.pair.variant.model->Is(ModelClass::RomanNumber) && split.whole.cell->TopGrapheme() == "||"_grid
              && "| I"_grids.Has(stem) && split.right.cell->TopGrapheme() == stem);
}

int LiUCompare(const CSplit& split)
{
    if (split.IsWholeSpelled() || !split.Is("U u1"_grids, "L"_grids, StickLikeGrids()) || !split.HasGap())
        return 0;
    // The accented stick is asked about first and is worth more, since its accent is further
    // evidence of a separate letter.
    return AccentedStickGrids().Has(split.right.grapheme) ? 7 : StickOrTGrids().Has(split.right.grapheme) ? 5 : 0;
}

// ".l" against the Cyrillic El, whose left foot is a dot.
int CuttedLRusCompare(const CSplit& split)
{
    const CRecVariant& chosen = split.whole.Chosen();
    // A whole letter that matched closely by either method is not contested, whatever its foot
    // looks like.
    if (split.IsWholeSpelled() || (chosen.Has(VariantFlag::Omnifont) && chosen.omnifont.distance < 300)
        || (chosen.Has(VariantFlag::Contour) && chosen.contour.distance < 500))
        return 0;
    const bool isContested =
        split.Is("Л J"_grids, LowMarkGrids(), StickLikeGrids()) || split.Is("Л J"_grids, LowMarkGrids(), "T"_grids)
        || split.Is("Л1"_grids, LowMarkGrids(), "\\"_grids) || split.Is("Л1"_grids, ":"_grids, "\\"_grids);
    // The gap alone decides the direction: 5 for two characters when there is one, otherwise 5 for
    // the single letter.
    return !isContested ? 0 : split.HasGap() ? 5 : -5;
}

// The bowl of a "d" is lower than its stem, the "C" of "Cl" is not.
int CldCompare(const CSplit& split)
{
    if (!split.Is("d"_grids, "c"_grids, StickOrTGrids()))
        return 0;
    const CCellSummary& bowl = split.left.cell->Summary();
    // The bowl may reach the stem's height divided by 1.15 at no cost. With a stem of 23 the limit
    // is 20, so a bowl of 22 with no descent exceeds it by 2, which is 9.1 percent and rounds up
    // to 10.
    const Vsk::rational excess = bowl.ascent - Vsk::rational(100 * split.right.cell->Summary().ascent, 115);
    return std::max(0, (100 * excess / std::max(bowl.ascent + bowl.descent, 1)).Ceil());
}

// One dot of a diaeresis taken for an apostrophe.
int DiaeresisCompare(const CSplit& split)
{
    const CGridAccentTable& accents = GetGridAccentTable();
    const CGridAccentEntry& accent = accents[split.whole.grapheme];
    if (accent.kind != AccentKind::Diaeresis && accent.kind != AccentKind::DoubleAcute)
        return 0;
    const CImageRecognizer& left = *split.left.cell;
    const CImageRecognizer& right = *split.right.cell;
    // An apostrophe on the left can only speak for the single letter, and only if the other half
    // has the right base and begins to the left of the mark.
    if (left.TopGrapheme() == "'"_grid)
        return -5 * (accents.GetBase(right.TopGrapheme()) == accent.base && left.Box().left > right.Box().left);

    // Sticks are interchangeable as a base here, so an "l" on the left can stand for the body of
    // an accented "i".
    const bool areSticks = StickGrids().Has(accent.base) && StickGrids().Has(left.TopGrapheme());
    if (right.TopGrapheme() != "'"_grid || (!areSticks && accents.GetBase(left.TopGrapheme()) != accent.base))
        return 0;
    // An apostrophe that ends within the width of the left letter sits above it and is taken for a
    // dot. This must be settled before the case of the real apostrophe below.
    if (right.Box().right < left.Box().right)
        return -5;
    // The French "l'".
    return 5
           * (areSticks && right.Box().bottom > left.Box().top && StickOrTGrids().Has(left.TopGrapheme())
              && split.pair.variant.model->Is(ModelClass::RomanicWord));
}

int SuspiciousMergeCompare(const CSplit& split)
{
    return 6 * (split.whole.cell->Has(CellFlag::LooksLikeTwo) && !DontUseSuspiciousMergeCompare.Get());
}

int QuoteCompare(const CSplit& split)
{
    if (!split.Is("<<"_grids, "( <"_grids, "( <"_grids) && !split.Is(">>"_grids, ") >"_grids, ") >"_grids))
        return 0;
    // The smallest known x-height is the measure. A record without a context, or with no height in
    // it, leaves the fragment's value standing.
    int height = split.scope.fragment.XHeight();
    for (const CStretch* stretch : { &split.single, &split.pair })
        if (const auto& context = stretch->record.context; context && context->xHeight > 0)
            height = std::min(height, context->xHeight);
    // A shape that fits the x-height in both directions speaks for the one quotation mark. A
    // larger one says nothing either way.
    return -5 * (std::max(split.whole.cell->Box().Width(), split.whole.cell->Box().Height()) <= height);
}

int XTextPairsCompare(const CSplit& split)
{
    // Both halves must come from the text layer; one alone earns nothing.
    return 10 * (split.left.Chosen().Has(VariantFlag::TextLayer) && split.right.Chosen().Has(VariantFlag::TextLayer));
}

int PairOverSingle(const CRuleScope& scope, const CStretch& pair, const CStretch& single)
{
    static constexpr int (*Table[])(const CSplit&) = {
        TwoStemCompare,   RomanIISansSerifCompare, LiUCompare,   CuttedLRusCompare, CldCompare,
        DiaeresisCompare, SuspiciousMergeCompare,  QuoteCompare, XTextPairsCompare,
    };
    // The roles are fixed: the first stretch must be the pair and the second the single letter.
    // Every other combination is left undecided.
    if (!pair.IsPair() || !single.IsSingle())
        return 0;
    const CSplit split{
        { scope.fragment, single.variant, single.first, pair.variant, pair.first }, scope, single, pair
    };
    // The sum starts from the general lead of the pair, and the rules above are added to it, so
    // evidence for the two and for the one can cancel out.
    int sum = GetPairLead(split, Rivals::Readings);
    for (const auto rule : Table)
        sum += rule(split);
    return sum;
}

} // namespace

std::span<const StretchRule> LetterPairCompares()
{
    // Either stretch may turn out to be the pair, which is why the one-sided rule is wrapped.
    static constexpr StretchRule Table[] = { BothWays<PairOverSingle> };
    return Table;
}

} // namespace Kestrel::Rules
