// The price of reading a grapheme as a character that it only resembles, or that the text so far drew otherwise.
#include "Context/Comparison/Rules/Rules.h"

#include "Context/Analyzer/ContextAnalyzer.h"
#include "Context/Models/CharacterSets.h"
#include "Context/Models/LeftContextTranslationsTable.h"
#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Graphemes/Shapes/NamedGridSets.h"

namespace Kestrel::Rules {

namespace {

constexpr int DamageCost = 3;
constexpr int WrongAccentCost = 6;
constexpr int ContradictionCost = 5;
constexpr int FlaggedOneAsLetterCost = 10;
// Added up like any other cost. It does not remove a reading, but outweighs the ordinary costs of
// a word.
constexpr int Forbidden = 1000;

// Made for one reading and used at once: it holds references to the scope and the variant and must
// not outlive them.
class CTranslationCosts {
public:
    CTranslationCosts(const CRuleScope& scope, const CContextVariant& variant)
        : scope_(scope),
          variant_(variant),
          table_(scope.analyzer.TranslationTable()),
          seen_(scope.fragment.GetTranslationTable())
    {
    }

    int Sum()
    {
        int sum = 0;
        for (int i = 0; i < variant_.LetterCount(); ++i) {
            const CLetter& letter = variant_.letters[i];
            // The surcharge comes on top of the letter's own cost, even where that is zero.
            sum += CostOfLetter(i) + (letter.IsFlaggedOne() && !letter.Offers(u'1') ? FlaggedOneAsLetterCost : 0);
        }
        // The zeros can be judged only now, because CostOfLetter collects their extremes in the
        // loop.
        return sum + CostOfZeros();
    }

private:
    const CRuleScope& scope_;
    const CContextVariant& variant_;
    const CTranslationTable& table_;
    const CLeftContextTranslationsTable& seen_;
    // The starting values lie beyond any real zero. In a reading without zeros both tests in
    // CostOfZeros then fail, and the cost is 0.
    double narrowestZero_ = 1000;
    double widestZero_ = 0;

    // The first case that fits decides, so the special shapes must stay ahead of the general price
    // at the end.
    int CostOfLetter(int index)
    {
        const CLetter& letter = variant_.letters[index];
        const GridId grid = letter.grapheme;
        const bool hasOldStyleDigits = variant_.Has(ReadingFlag::OldStyleDigits);
        // A run of stems has a flat price, whichever characters it is read as.
        if (StemRunGrids().Has(grid))
            return DamageCost;
        if (NShapeGrids().Has(grid) && letter.Offers("n _п _П"_symbols))
            return Cheapest(index, 2, [&](char16_t c) { return IsProper(grid, c) ? 0 : 2; });
        if (IsOTakenForA(letter))
            return Cheapest(index, Forbidden, [&](char16_t c) { return IsProper(grid, c) ? 0 : DamageCost; });
        // A sure zero costs nothing by itself; only its aspect is noted. With old-style digits it
        // is left to the general case and kept out of the comparison of zeros.
        if (grid == "O"_grid && letter.IsOnly(u'0') && !hasOldStyleDigits) {
            narrowestZero_ = std::min(narrowestZero_, letter.Aspect());
            widestZero_ = std::max(widestZero_, letter.Aspect());
            return 0;
        }
        if ((grid == "c"_grid && letter.IsConfinedTo(CharacterSets::SmallE()) && AreBarsOfEFaint())
            || (hasOldStyleDigits && grid == "g_o"_grid))
            return 0;
        return Cheapest(index, ContradictionCost, [&](char16_t c) { return CostOfCharacter(letter, c); });
    }

    template <class Cost>
    int Cheapest(int index, int contradictionCost, Cost cost) const
    {
        // A letter needs at least one alternative, or this starting value would go into the sum.
        int least = std::numeric_limits<int>::max();
        for (const char16_t c : variant_.letters[index].alternatives) {
            // The contradiction is looked up only for a character that could still lower the
            // result. An own cost of 3 with a contradiction of 5 makes 8; a next character at 6
            // without one then brings the result down to 6.
            if (const int own = cost(c); own < least)
                least = std::min(least, own + (seen_.IsContradicted(index, variant_, c) ? contradictionCost : 0));
            if (least == 0)
                break;
        }
        return least;
    }

    bool IsProper(GridId grid, char16_t c) const
    {
        return IsProperTranslation(table_, grid, c, variant_.IsSmallCaps());
    }

    // As the one-storey "a" of italics, which an upright font does not have.
    static bool IsOTakenForA(const CLetter& letter)
    {
        // The cell's best answer must be an "O" and the chosen one, further down its list, an
        // "a1". Accents are stripped from both first.
        const CGridAccentTable& accents = GetGridAccentTable();
        return letter.variantIndex > 0 && accents.GetRoot(letter.grapheme) == "a1"_grid
               && accents.GetRoot(letter.cell->TopGrapheme()) == "O"_grid;
    }

    bool AreBarsOfEFaint() const
    {
        const CLetterShapes& shapes = scope_.leftContext.shapes;
        const bool hasCapital =
            !variant_.HasAmbiguousLetter() && AnyOffers(variant_.letters, LettersSets::UppercaseLetters());
        // A cShapeAsE of 3 against an eShapeAsE of 5 is enough anywhere. Below half, any count
        // above zero will do, but only outside dictionary words and where no sure capital was
        // found.
        return shapes.cShapeAsE > shapes.eShapeAsE / 2
               || (shapes.cShapeAsE > 0 && !variant_.IsDictionaryWord() && !hasCapital);
    }

    bool DiffersInAccent(GridId grid, char16_t c) const
    {
        // Compares the bare grapheme with the bare character, through the global table. The three
        // listed characters are exempt and go on to the look-alike prices.
        return !"i _й I."_symbols.Has(c)
               && IsProperTranslation(GetGlobalTranslationTable(), GetGridAccentTable().GetRoot(grid),
                                      GetLetterAccentTable().GetBase(c), variant_.IsSmallCaps());
    }

    int CostOfCharacter(const CLetter& letter, char16_t c) const
    {
        if (IsProper(letter.grapheme, c))
            return 0;
        // Returns before the table is searched, so a cheaper look-alike entry cannot lower the
        // price of a wrong accent.
        if (DiffersInAccent(letter.grapheme, c))
            return WrongAccentCost;
        // Many typewriters have no key for the digit one.
        if (letter.grapheme == "I"_grid && c == u'1' && letter.cell->GetTextType().Has(TextType::Typewriter))
            return 0;
        // Also the price when the table has no entry for the character; entries can only lower it.
        int least = DamageCost;
        for (const CTranslation& translation : table_.GetTranslations(letter.grapheme))
            if (translation.Holds(c) && translation.ServesCase(variant_.IsSmallCaps()))
                least = std::min(least, CostOfLookAlike(letter, translation.flags));
        return least;
    }

    static int CostOfLookAlike(const CLetter& letter, TranslationFlags flags)
    {
        if (flags.Has(TranslationFlag::Common))
            return 0;
        if (flags.Has(TranslationFlag::Likely))
            return 1;
        if (flags.Has(TranslationFlag::Possible))
            return 2;
        // An entry with none of the three flags is free for a cell whose chosen grid is a run of
        // stems, and otherwise costs as much as no entry.
        return StemRunGrids().Has(letter.Chosen().grid) ? 0 : DamageCost;
    }

    // The zeros of a font are all alike, and narrower than they are high.
    int CostOfZeros() const
    {
        // The widest zero may exceed the narrowest by a quarter. Aspects of 0.6 and 0.7 pass, as
        // 2.8 is below 3.0, but 0.6 and 0.8 do not. This returns first, so the two costs are not
        // added together.
        if (4 * widestZero_ > 5 * narrowestZero_)
            return 5;
        return widestZero_ > 0.95 && !scope_.lineFlags.HasAny({ TextType::RuledText, TextType::Cmc7 }) ? 10 : 0;
    }
};

} // namespace

int BadTranslationBonus(const CRuleScope& scope, const CComparisonRecord& record)
{
    // No cost is negative, so the best bonus is 0.
    return -CTranslationCosts(scope, *record.variant).Sum();
}

} // namespace Kestrel::Rules
