/*
 * Decides from the ranked variants of a cell whether it is European, CJK, either or nothing
 * readable. The best variant is first tested for noise, then sent to the rule for its kind: rings
 * and squares, known look-alike pairs, fractions and similar signs, or plain classes. Each rule
 * picks the first rival that would change the answer and weighs it against the best variant in one
 * shared comparison. The outcome's strength then settles whether the script is certain or stays
 * Both.
 */
#include "Cjk/Unified/EuropeanOrCjkDetector.h"

#include "Graphemes/Cjk/CjkSets.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Images/Cell/CjkLineGeometry.h"
#include "Images/Cell/RecognizerImage.h"
#include "Patterns/SecondLevel/SecondLevelPatterns.h"

namespace Kestrel {

namespace {

using enum EuropeanOrCjk;

bool IsRing(GridId grid)
{
    return "j_full_stop j_number_zero O g_O g_O1 g_o G_O dg o th_0"_grids.Has(grid);
}

bool IsEuropeanSquare(GridId grid)
{
    return "Q sigma O| O: O~"_grids.Has(grid);
}

bool IsRingOrSquare(GridId grid)
{
    return IsRing(grid) || IsEuropeanSquare(grid) || grid == "kat_ro"_grid;
}

// Only the squares and three CJK shapes have a script of their own; the other rings could belong
// to either.
EuropeanOrCjk ShapeClass(GridId grid)
{
    return IsEuropeanSquare(grid) ? European : "kat_ro j_full_stop j_number_zero"_grids.Has(grid) ? Cjk : Both;
}

bool IsNeutralGrapheme(GridId grid)
{
    // The full stop is subtracted last, from the whole union, so it is not neutral even if one of
    // the sets holds it.
    static const CGridSet neutral =
        (R"(h_' h_" h_"1 h_- h_. O g_O g_O1 g_o G_O << >> < > - -- j_-- kat_hir_prolong dg ;rev ?rev blt)"_grids
         | AmbiguousPunctuationGraphemes() | EuropeanPunctuationGraphemes() | MarkAndAccentGrids()
         | GeometricSymbolGrids() | StickGrids())
        - "j_full_stop"_grids;
    return neutral.Has(grid);
}

EuropeanOrCjk ClassifyGrapheme(GridId grid)
{
    // Neutrality is tested first, so a grapheme in both sets counts as Both.
    return IsNeutralGrapheme(grid) ? Both : IsCjkNonPunctuationGrapheme(grid) ? Cjk : European;
}

struct CLookAlikes {
    const CGridSet& cjk;
    const CGridSet& european;
};

// The first pair that holds the best grapheme decides, on whichever side it stands.
std::span<const CLookAlikes> LookAlikes()
{
    static const CLookAlikes Pairs[] = {
        { "j_DO j_SHI13"_grids, "+-"_grids },
        { "kat_ni"_grids, "="_grids },
        { "j_U+4E42 kat_me"_grids, "X"_grids },
        { "j_(corner"_grids, "Г"_grids },
        { "j_)angle1"_grids, "V"_grids },
        { "hir_ku"_grids, "<"_grids },
        { "kat_no"_grids, "/"_grids },
        { "G+14E2B"_grids, "Y"_grids },
        { "j_CHO-6"_grids, "T"_grids },
        { "j_RYO-5"_grids, "7"_grids },
        { "j_SAN"_grids, "Xi"_grids },
        { "j_JU-"_grids, "+"_grids },
        { "j_(black_lent j_(white_lent j_(tortoise_shell j_((angle j_))angle j_)black_lent j_)white_lent j_)tortoise_shell"_grids,
          "( ) [ ]"_grids },
    };
    return Pairs;
}

int GeometryPenaltyOf(const CRecVariant& variant)
{
    // An unmeasured variant counts as fitting its place perfectly.
    return variant.Has(VariantFlag::Geometry) ? variant.geometryPenalty : 0;
}

enum class Strength { Unknown, Weak, Fair, Strong };

// The limits are exclusive and the sign is ignored: with 7 and 20 a margin of -20 is Fair and 21
// is Strong.
Strength Grade(int margin, int fairAbove, int strongAbove, Strength least = Strength::Weak)
{
    return std::abs(margin) > strongAbove ? Strength::Strong : std::abs(margin) > fairAbove ? Strength::Fair : least;
}

// How the best variant fares against another.
struct COutcome {
    // The strength is that of the difference, so a lost comparison can be Strong too.
    bool wins;
    Strength strength;

    bool WinsAtLeast(Strength least) const { return wins && strength >= least; }
};

class CEuropeanOrCjkDetector {
public:
    // The list must not be empty, and it must outlive the detector, which only refers to it.
    CEuropeanOrCjkDetector(const CRecResult& variants, const CSecondLevelPatterns& patterns,
                           const CRecognizerImage& cell)
        : top_(variants.front()), rivals_(variants.begin() + 1, variants.end()), patterns_(patterns), cell_(cell)
    {
    }

    EuropeanOrCjk Detect() const
    {
        if (HangulJamoGraphemes().Has(top_.grid) || IsNoise())
            return None;
        if (IsRingOrSquare(top_.grid))
            return JudgeShape();
        for (const auto& [cjk, european] : LookAlikes())
            if (cjk.Has(top_.grid) || european.Has(top_.grid))
                return cjk.Has(top_.grid) ? JudgeLookAlike(cjk, european) : JudgeLookAlike(european, cjk);
        // Such a sign needs a strong win over a regular CJK rival to remain European; anything
        // less makes the cell CJK. Without such a rival the class rule below applies.
        if ("1of2 1of4 3of4 1of8 3of8 5of8 7of8 # & &1"_grids.Has(top_.grid))
            if (const CRecVariant* rival = FindRival(IsCjkRegularGrapheme))
                return Compare(*rival).WinsAtLeast(Strength::Strong) ? European : Cjk;
        return JudgeClass();
    }

private:
    template <class Predicate>
    const CRecVariant* FindRival(Predicate isWanted) const
    {
        const auto found = std::ranges::find_if(rivals_, isWanted, &CRecVariant::grid);
        return found != rivals_.end() ? &*found : nullptr;
    }

    COutcome Compare(const CRecVariant& rival) const
    {
        // Rings differ in size and place rather than in shape, so geometry alone decides, if both
        // were measured. Penalties of 12 and 0 give a lag of 12, a fair loss; no lag is a weak
        // win.
        if (IsRing(top_.grid) && IsRing(rival.grid)) {
            const int lag = (top_.flags & rival.flags).Has(VariantFlag::Geometry)
                                ? top_.geometryPenalty - rival.geometryPenalty
                                : 0;
            return { lag <= 0, Grade(lag, 10, 20) };
        }
        const auto [code, margin] = patterns_.ComparePair(top_, rival, cell_, SpecialPairs::Consult);
        switch (code) {
        case VariantsComparison::DifPattern:
            // The lower limit of -1 makes even a margin of zero Fair, so a pattern made for this
            // pair is never Weak.
            return { margin >= 0, Grade(margin, -1, 700) };
        case VariantsComparison::DefaultDifPattern:
            return { margin >= 0, Grade(margin, 50, 300) };
        case VariantsComparison::SpecialPair:
            return { margin >= 0, Grade(margin, 7, 20) };
        case VariantsComparison::Preference:
            return { margin >= 0, Strength::Weak };
        case VariantsComparison::Skipped:
        case VariantsComparison::NoPattern:
            break;
        }
        // With no verdict from the patterns the quality names the winner, and a tie counts as a
        // loss. The strength comes from the percents, and is Unknown, below Weak, if either is
        // missing or they lie within 15.
        const bool havePercents = top_.flags.HasAny(PercentCarryingFlags) && rival.flags.HasAny(PercentCarryingFlags);
        return { top_.quality > rival.quality,
                 Grade(havePercents ? top_.percent - rival.percent : 0, 15, 50, Strength::Unknown) };
    }

    EuropeanOrCjk JudgeShape() const
    {
        if (!IsRing(top_.grid)) {
            const CRecVariant* ring = FindRival(IsRing);
            return ring == nullptr || Compare(*ring).WinsAtLeast(Strength::Fair) ? ShapeClass(top_.grid) : Both;
        }
        // Rivals that are no ring or square do not matter. One that is must be beaten at least
        // fairly, or the full stop may still be a letter.
        const auto isBeaten = [&](const CRecVariant& rival) {
            return !IsRingOrSquare(rival.grid) || Compare(rival).WinsAtLeast(Strength::Fair);
        };
        return top_.grid == "j_full_stop"_grid && std::ranges::all_of(rivals_, isBeaten) ? Cjk : Both;
    }

    EuropeanOrCjk JudgeLookAlike(const CGridSet& ownSide, const CGridSet& otherSide) const
    {
        // Takes the first rival outside the own side. If that belongs to neither side of the pair,
        // the look-alike further down is not considered.
        const CRecVariant* rival = FindRival([&](GridId grid) { return !ownSide.Has(grid); });
        const bool isContested =
            rival != nullptr && otherSide.Has(rival->grid) && !Compare(*rival).WinsAtLeast(Strength::Strong);
        return isContested ? Both : ClassifyGrapheme(top_.grid);
    }

    EuropeanOrCjk JudgeClass() const
    {
        const EuropeanOrCjk own = ClassifyGrapheme(top_.grid);
        const CRecVariant* rival = FindRival([&](GridId grid) { return ClassifyGrapheme(grid) != own; });
        if (own == Both || rival == nullptr)
            return own;
        const EuropeanOrCjk other = ClassifyGrapheme(rival->grid);
        // A regular CJK character is hard to confuse with the other class, so if one takes part,
        // even a weak win or loss can settle the script.
        const bool isDistinct = IsCjkRegularGrapheme(top_.grid) || IsCjkRegularGrapheme(rival->grid);
        const COutcome outcome = Compare(*rival);
        if (outcome.wins)
            return outcome.strength >= Strength::Fair || (isDistinct && other != Both) ? own : Both;
        return outcome.strength == Strength::Strong || isDistinct ? other : Both;
    }

    bool IsNoise() const
    {
        const int penalty = GeometryPenaltyOf(top_);
        if (IsPartedByWhite(penalty))
            return true;
        if (top_.quality > 50)
            return false;
        // Reached only with a quality of 50 or less, where a bad fit to the line is enough to
        // reject the cell.
        if (penalty > 25)
            return true;

        const bool fits = penalty < 10;
        if (!top_.flags.HasAny(PercentCarryingFlags))
            return !fits || top_.quality <= 40;
        // A cell that fits may read up to percent 99 and still be kept, one that does not only up
        // to 49.
        if (top_.percent < (fits ? 100 : 50))
            return false;
        if (top_.percent > 120 || (fits && IsCjkRegularGrapheme(top_.grid)))
            return true;
        // What remains has a percent of at most 120. A misfit is noise, a fitting cell only if
        // quality and percent are both poor, such as 40 and 110.
        return !fits || (top_.quality <= 40 && top_.percent >= 110);
    }

    // The more white runs through a cell, the likelier it is two things, and the better it must read.
    bool IsPartedByWhite(int penalty) const
    {
        const CMetricImage& image = cell_.GetMetricImage();
        const CCjkSizeRange height = SelectRecord(image.lineGeometry, CjkRecord::Height);
        // The line's typical height is the measure where it is known, as the cell's own height may
        // mislead. For a size of 30, more than 15 empty columns always part the cell, more than 10
        // do with any penalty or a quality below 50, and more than 5 need one of the stronger
        // doubts below.
        const int size = height.IsMeasured() ? height.typical : image.Height();
        if (image.emptyColumns > size / 2 || (image.emptyColumns > size / 3 && (penalty > 0 || top_.quality < 50)))
            return true;
        return image.emptyColumns > size / 6
               && (penalty > 5 || top_.quality < 30 || (top_.flags.HasAny(PercentCarryingFlags) && top_.percent > 100)
                   || (top_.Has(VariantFlag::SecondaryQuality) && top_.secondaryQuality < 15));
    }

    const CRecVariant& top_;
    std::span<const CRecVariant> rivals_;
    const CSecondLevelPatterns& patterns_;
    const CRecognizerImage& cell_;
};

} // namespace

EuropeanOrCjk DetectEuropeanOrCjk(const CRecResult& variants, const CSecondLevelPatterns& patterns,
                                  const CRecognizerImage& cell)
{
    // The detector takes the first variant unasked, so an empty list must be answered here.
    return variants.empty() ? EuropeanOrCjk::None : CEuropeanOrCjkDetector(variants, patterns, cell).Detect();
}

} // namespace Kestrel
