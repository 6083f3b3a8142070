/*
 * Computes what a reading loses when it prefers a later variant of a cell to an earlier one that
 * its structural pattern approves. The pair is looked up in a table of lighter penalties, some of
 * which hold only under conditions taken from the cell, and the probable groups of the earlier
 * variant may soften the result further. The penalty of a letter is the heaviest over the variants
 * before the chosen one. The list of exempt cells is shared state:
 * InitStructSubstitutionPenaltyArcs fills it, and until then no cell is exempt.
 */
#include "Context/Structural/StructSubstitutions.h"

#include "Graphemes/Results/CellQuality.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Graphemes/Shapes/ProbableGraphemes.h"
#include "Graphemes/Shapes/SubstitutionTable.h"
#include "Lines/Graph/CompositeTable.h"
#include "Lines/Graph/LineFragment.h"
#include "Platform/Vsk/Setup.h"
#include "Platform/Vsk/Strings.h"

#include <charconv>

namespace Kestrel {

namespace {

// For finding out which cell a penalty comes from: serial numbers and ranges of them, such as "3, 7-9".
const Vsk::CCacheSetup<std::string> NoPenaltyArcs("Kestrel\\Structural", "NoStructSubstitutionPenaltyArcs", "");

// The first and the last serial number of each range.
std::vector<std::pair<int, int>> exemptCells;

// For a pair without a row whose conditions hold. Rows can only lighten it, since LookUpPenalty
// takes the maximum.
constexpr int FullPenalty = -50;

// A row holds only where all its conditions do.
enum Condition : std::uint32_t {
    IfLow = 0x1, // hardly taller than the small letters
    IfInsideWord = 0x2,
    IfInkAtStart = 0x4,
    IfInkAtEnd = 0x8,
    IfItalic = 0x10,
    IfTypewriter = 0x20,
};

// One row may stand for several pairs, all with the same penalty and conditions. With conditions 0
// it holds everywhere.
struct CPenaltyRow {
    std::string_view approved;
    std::string_view chosen; // several, separated by blanks
    int penalty;
    std::uint32_t conditions = 0;
};

// Where a little damage makes one grapheme of another, the approval counts for less.
constexpr CPenaltyRow PenaltyRows[] = {
    { "-", "--", 0 },
    { "--", "-", 0 },
    { "|", "/ i t", 0 },
    { "a1", "d", 0 },
    { "c", "e", 0 },
    { "d", "a", 0 },
    { "f", "t", 0 },
    { "l", "i t", 0 },
    { "l1", "L t", 0 },
    { "m", "rn", 0 },
    { "n", "п", 0 },
    { "o", "dg", 0 },
    { "r", "т г", 0 },
    { "t", "f", 0 },
    { "u1", "ц", 0 },
    { "Y", "y", 0 },
    { "г", "т", 0 },
    { "п", "n", 0 },

    { "a", "s", -3 },
    { "c", "o", -3 },
    { "i", "j", -3 },
    { "j", "i", -3 },

    { "a1", "o", -5 },
    { "|", "!", -5 },
    { "I", "r г", -5 },
    { "b", "h", -5 },
    { "Q", "o", -5 },
    { "v", "y", -5 },
    { "y", "Y", -5 },
    { "н", "и", -5 },

    { "D", "P", -10 },
    { "J", "| I l", -10 },
    { "o", "o1", -10 },
    { "p", "r г", -10 },
    { "t", "|", -10 },

    { "a", "8", -20 },
    { "T", "| I l", -20 },

    { "a", "d", -30 },
    { "D", "o", -30 },
    { "e", "c", -30 },
    { "Y", "v", -30 },

    { "5", "s", -5, IfLow },
    { "7", "z", -5, IfLow },
    { "8", "s", -5, IfLow },
    { "i", "| l l1", -20, IfInsideWord },
    { "D", "O", -5, IfInkAtStart },
    { "Q", "O", 0, IfInkAtEnd },
    { "T", "r г", 0, IfItalic },
    { "T", "I", 0, IfTypewriter },
};

const CSubstitutionTable& PenaltyTable()
{
    static const CSubstitutionTable table = [] {
        CSubstitutionList list;
        for (const CPenaltyRow& row : PenaltyRows)
            for (const std::string_view chosen : Vsk::Split(row.chosen))
                list.AddPair(row.approved, chosen, row.penalty, row.conditions);
        return CSubstitutionTable(list);
    }();
    return table;
}

// The graphemes between which an approval is trusted.
const CGridSet& JudgedGraphemes()
{
    static const CGridSet grids =
        GeometricSymbolGrids()
        | "UNKNOWN ! \" # $ % & &1 ' ( ) * + , - . / O1 1 2 3 4 5 6 7 8 9 : ; < = > ? @ "
          "A B C D E F G H I J K L M N O P Q R S T U V W X Y Z [ \\ ] _ a a1 b d e f g g1 h i j k l m n q r y t "
          "{ | } ~ TM (c) << (R) dg +- >> Г П д2 $1 pm l1 k1 ff fl fi ffl ffi fr ft tt tf го fo || ||| fe fc fa1 "
          "ri rf te ta1 to rt ге то тс от ст \"1 га га1 NewLine -- ti Pnd Yen rn rc u1 fy ty Euro"_grids;
    return grids;
}

// The whole text must be one number that is not negative. from_chars leaves the -1 in place when
// there are no digits or the number is too large for int, and its end pointer shows whether
// anything follows the digits; both are asserted.
int ParseArcNumber(std::string_view text)
{
    text = Vsk::Trim(text);
    int number = -1;
    const char* const end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
    VSK_ASSERT(end == text.data() + text.size() && number >= 0);
    return number;
}

bool IsExempt(const CImageRecognizer& cell)
{
    // Both ends of a range belong to it.
    return std::ranges::any_of(
        exemptCells, [number = cell.SerialNumber()](
                         std::pair<int, int> range) { return range.first <= number && number <= range.second; });
}

// An underline or the edge of the block may have taken what the chosen letter has more than the approved one.
bool MayHaveLostPart(const CImageRecognizer& cell, GridId approved, GridId chosen)
{
    return (cell.GetTextType().Has(TextType::Underline) || cell.Line().Params().flags.Has(LineFlag::LastInBlock))
           && CCompositeTable::Get().Find(chosen, approved) != nullptr;
}

std::uint32_t GetConditions(const CImageRecognizer& cell, int xHeight, bool startsWord)
{
    // Low means an ascent of at most 1.25 x-heights: for an x-height of 20, 25 is low and 26 is
    // not. An x-height of 0 is taken as unknown, and then no row with IfLow holds.
    const bool isLow = xHeight != 0 && 4 * cell.Summary().ascent <= 5 * xHeight;
    // Each flag is multiplied by a truth value, so it enters the mask whole or not at all.
    return IfLow * isLow | IfInsideWord * !startsWord | IfInkAtStart * cell.Has(CellFlag::InkAtStart)
           | IfInkAtEnd * cell.Has(CellFlag::InkAtEnd) | IfItalic * cell.GetTextType().Has(TextType::Italic)
           | IfTypewriter * cell.GetTextType().Has(TextType::Typewriter);
}

int LookUpPenalty(GridId approved, GridId chosen, std::uint32_t conditions)
{
    int penalty = FullPenalty;
    // A row counts if none of its condition bits is missing from the cell, and the mildest such
    // row wins. "T" read as "I" costs -20 by the plain row; in typewriter text the row with
    // penalty 0 holds too, and the result is 0.
    for (const CSubstitution& row : PenaltyTable().GetEntries(approved))
        if (row.to == chosen && (row.conditions & ~conditions) == 0)
            penalty = std::max(penalty, row.weight);
    return penalty;
}

} // namespace

// Turns "3, 7-9" into the ranges 3 to 3 and 7 to 9. Another call replaces the earlier list and
// does not add to it.
void InitStructSubstitutionPenaltyArcs()
{
    std::vector<std::pair<int, int>> ranges;
    for (const std::string_view item : Vsk::Split(NoPenaltyArcs.Get(), ",")) {
        // Blank items, such as one after a trailing comma, are passed over; ParseArcNumber would
        // refuse them.
        if (Vsk::Trim(item).empty())
            continue;
        const size_t dash = item.find('-');
        // Without a dash, substr gets npos as its length and takes the whole item.
        const int first = ParseArcNumber(item.substr(0, dash));
        const int last = dash == std::string_view::npos ? first : ParseArcNumber(item.substr(dash + 1));
        VSK_ASSERT(first <= last);
        ranges.emplace_back(first, last);
    }
    exemptCells = std::move(ranges);
}

int GetStructSubstitutionPenalty(CImageRecognizer& cell, int better, int chosen, int xHeight, bool startsWord)
{
    VSK_ASSERT(0 <= better && better < chosen && chosen < cell.result.GetCount());
    const CRecVariant& passedOver = cell.result[better];
    const GridId grid = cell.result[chosen].grid;
    // Nothing is charged if either grapheme is not judged, the earlier variant is of less than
    // good quality, both variants are the same grapheme, or the cell is excused.
    if (!JudgedGraphemes().Has(passedOver.grid) || !JudgedGraphemes().Has(grid)
        || passedOver.quality < CellQuality::Good || passedOver.grid == grid
        || MayHaveLostPart(cell, passedOver.grid, grid) || IsExempt(cell))
        return 0;

    const int penalty = LookUpPenalty(passedOver.grid, grid, GetConditions(cell, xHeight, startsWord));
    const auto isApproved = [&](int index) {
        return cell.GetVariantStructuralVerdict(index) == StructuralVerdict::Approved;
    };
    // The verdicts are asked for only when there is a penalty to apply. It applies only if the
    // pattern approves the earlier variant and not the chosen one; with both approved, the
    // patterns do not favour either.
    if (penalty == 0 || !isApproved(better) || isApproved(chosen))
        return 0;
    // The weight can make the penalty lighter but not heavier; without a weight the penalty
    // stands.
    return std::max(penalty,
                    GetProbableGraphemeWeight(passedOver.grid, grid, passedOver.probableGroups).value_or(penalty));
}

int GetLetterStructSubstitutionPenalty(const CContextVariant& variant, int index, int xHeight)
{
    const CLetter& letter = variant.letters[index];
    int penalty = 0;
    for (int better = 0; better < letter.variantIndex; ++better) {
        // Penalties do not add up: -5 and -30 give -30. For variant 0 the loop does not run and
        // the result is 0.
        penalty = std::min(penalty, GetStructSubstitutionPenalty(*letter.cell, better, letter.variantIndex, xHeight,
                                                                 index == variant.wordStart));
    }
    return penalty;
}

} // namespace Kestrel
