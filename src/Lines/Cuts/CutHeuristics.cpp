/*
 * Scores how suspicious it is that two graphemes touch at a given cut, from a table of rules and a
 * surcharge for mixed Arabic joints. The first cut that is inked on both sides has the table
 * expanded into single pairs and sorted; later calls search that list. A query maps both graphemes
 * to their classes and adds up three results: the rule for the pair, the rule for the right
 * grapheme alone and the rule for the left one alone. A higher sum speaks more against the cut,
 * and negative rules take some of it back.
 */
#include "Lines/Cuts/CutHeuristics.h"

#include "Graphemes/Accents/GridAccentTable.h"
#include "Graphemes/Languages/ActiveParams.h"
#include "Graphemes/Shapes/GraphemeClasses.h"
#include "Graphemes/Shapes/NamedGridSets.h"
#include "Platform/Vsk/Sort.h"

namespace Kestrel {

namespace {

using enum CutLocation;

constexpr int MixedArabicPenalty = 25;
// Resolves to NoGrid, the key under which GetPenalty looks up what holds for one side whatever
// stands on the other.
constexpr std::string_view Any;

// For each of the letters on the left beside each of those on the right.
struct CCutHeuristic {
    std::string_view lefts;
    CutLocation leftEnd;
    std::string_view rights;
    CutLocation rightStart;
    int penalty;
};

// A grapheme stands for its whole class. Of the rules for one pair, the first that matches counts.
constexpr CCutHeuristic Rules[] = {
    { "| i", Full, Any, AnyInk, 15 },
    { "| i", FullBroken, Any, AnyInk, 15 },
    { "| i", Long, Any, AnyInk, 15 },
    { "| i", Middle, Any, AnyInk, 15 },
    { "|", LongBroken, Any, AnyInk, 15 },
    { Any, AnyInk, "| i", Full, 15 },
    { Any, AnyInk, "| i", FullBroken, 15 },
    { Any, AnyInk, "| i", Long, 15 },
    { Any, AnyInk, "| i", LongBroken, 15 },
    { Any, AnyInk, "|", Middle, 15 },
    { "> ) >> } , . ? ' : ;", AnyInk, Any, AnyInk, 15 },
    { Any, AnyInk, "< ( << \"1 { ' : ;", AnyInk, 15 },
    { "o", FullBroken, Any, AnyInk, 10 },
    { "( C", FullBroken, Any, AnyInk, 5 },
    { Any, AnyInk, ")", FullBroken, 5 },

    { "r г", High, "|", Middle, -15 },
    { "|", FullBroken, "|", FullBroken, -10 },
    { "| i", Middle, "e", Middle, -10 },

    { "|", High, "| n п", High, 15 },
    { "i", High, "n п", High, 15 },
    { "n m п", High, "| i n m Ш Щ Ю", High, 15 },
    { "n", High, "п", High, 15 },
    { "n", FullBroken, "n", FullBroken, 15 },
    { "n п", Long, "n п", Long, 15 },
    { "n п", LongBroken, "n п", LongBroken, 15 },
    { "n п", Full, "n п", Full, 15 },
    { "n п", Long, "n п", Full, 15 },
    { "n п", LongBroken, "n п", Full, 15 },
    { "n п", Full, "n п", Long, 15 },
    { "n п", Full, "n п", LongBroken, 15 },
    { "п", Long, "л", Long, 10 },

    { "|", High, "T O", High, 5 },
    { "T", High, "|", High, 5 },
    { "Г r", High, "| ю", High, 7 },
    { "| i f", High, "v", High, 10 },
    { "v", High, "| i", High, 10 },
    { "v", High, "v", High, 5 },
    { "v", Middle, "v", High, 5 },
    { "v", Long, "v", Long, 10 },

    { "|", Low, "|", Low, 3 },
    { "|", Low, "-", AnyInk, 20 },
    { "|", Low, ". ,", AnyInk, 15 },
    { "t", Low, ".", AnyInk, 10 },
    { "L", Low, "|", Low, 5 },
    { "L", Low, "J", Low, 10 },
    { "| i t", Low, "J", Low, 15 },
    { "u1", Low, "J", Low, 7 },
    { "| i t u1", Low, "j", Low, 7 },
    { "| i", Low, "U Ц", Low, 10 },
    { "\\", Low, "/", Low, 20 },

    { "Ы Ш Щ |||", Middle, "O c", Middle, 15 },
    { "Ш Щ |||", Middle, "e", Middle, 15 },
    { "Ы", Middle, "e", Middle, 5 },
    { "П n", FullBroken, "Э", FullBroken, 10 },
    { "a o", Long, "e", Long, 5 },
    { "h", Middle, "|", High, 15 },

    { "( { < <<", AnyInk, ") } > >>", AnyInk, 15 },
    { "c", AnyInk, ") } > >>", FullBroken, 20 },
    { "c", AnyInk, ") } > >>", AnyInk, 10 },
    { "- blt", AnyInk, "- blt", AnyInk, 15 },
    { "blt", AnyInk, "t", Middle, 20 },
    { "blt", AnyInk, "T", High, 15 },
    { "blt", AnyInk, "r Г | i", High, 20 },
    { "h_-", AnyInk, "nunf", High, 5 },
};

class CCutHeuristics {
public:
    CCutHeuristics()
    {
        // Accented forms of "i" are to follow the rules for "i". The members of the stick class,
        // with which classes_ starts, are left out and keep following the rules for "|".
        CGridSet accentedI;
        for (const GridId grid : GetGridAccentTable().GetRelatives("i"_grid))
            if (IsAccentAbove(GetGridAccentTable()[grid].kind))
                accentedI.Add(grid);
        classes_.AddClassMembers("i"_grid, accentedI - "| 1 l I l1 [ ] !"_grids);
        classes_.AddClassMembers("blt"_grid, GeometricSymbolGrids() - "blt"_grids);

        // The classes must be complete before this loop, because Resolve checks the names in the
        // rules against them.
        for (const CCutHeuristic& rule : Rules)
            for (const GridId left : Resolve(rule.lefts))
                for (const GridId right : Resolve(rule.rights))
                    rules_.push_back({ { left, right }, &rule });
        // Stable, so that the rules for one pair keep their order in the table and Lookup can take
        // the first match. For "c" before ")", the FullBroken rule with 20 must stay ahead of the
        // AnyInk rule with 10, which matches the same cut.
        std::ranges::stable_sort(rules_, {}, &CEntry::pair);
    }

    // Two "|" that are cut FullBroken on both sides get -10 for the pair and 15 for each side
    // alone, which makes 20. With Middle on both sides no pair rule matches, and the sum is 30.
    int GetPenalty(GridId left, GridId right, CutLocation leftEnd, CutLocation rightStart) const
    {
        left = classes_.GetClass(left);
        right = classes_.GetClass(right);
        return Lookup({ left, right }, leftEnd, rightStart) + Lookup({ NoGrid, right }, leftEnd, rightStart)
               + Lookup({ left, NoGrid }, leftEnd, rightStart);
    }

private:
    using CPair = std::pair<GridId, GridId>;
    struct CEntry {
        CPair pair;
        // Points into Rules, which has static storage, so the entries can be sorted and kept
        // freely.
        const CCutHeuristic* rule;
    };

    // A rule has to name the representative of a class. GetPenalty searches by class, so a rule
    // for another member would not be found.
    CGridArray Resolve(std::string_view names) const
    {
        const CGridArray grids = names == Any ? CGridArray{ NoGrid } : MakeGridArray(names);
        for (const GridId grid : grids)
            VSK_ASSERT(classes_.GetClass(grid) == grid);
        return grids;
    }

    int Lookup(CPair pair, CutLocation leftEnd, CutLocation rightStart) const
    {
        // AnyInk in a rule would match clean cuts as well; GetCutPenalty keeps those away by
        // asking CrossesInk first.
        const auto matches = [](CutLocation rule, CutLocation cut) { return rule == AnyInk || rule == cut; };
        for (const CEntry& entry : Vsk::FindEqual(rules_, pair, &CEntry::pair))
            if (matches(entry.rule->leftEnd, leftEnd) && matches(entry.rule->rightStart, rightStart))
                return entry.rule->penalty;
        return 0;
    }

    CGraphemeClasses classes_{ "| 1 l I l1 [ ] !" };
    std::vector<CEntry> rules_;
};

} // namespace

int GetCutPenalty(GridId left, GridId right, CutLocation leftEnd, CutLocation rightStart)
{
    // The two parts have different conditions. The table needs ink on both sides; the Arabic
    // surcharge needs it on one side, and exactly one of the neighbours in
    // ArabicLetterNoAlefGrids.
    int penalty = 0;
    if (CrossesInk(leftEnd) && CrossesInk(rightStart)) {
        static const CCutHeuristics heuristics;
        penalty = heuristics.GetPenalty(left, right, leftEnd, rightStart);
    }
    // Only Arabic letters join their neighbours by design.
    if ((CrossesInk(leftEnd) || CrossesInk(rightStart)) && CurrentParams().languages.arabic
        && ArabicLetterNoAlefGrids().Has(left) != ArabicLetterNoAlefGrids().Has(right))
        penalty += MixedArabicPenalty;
    return penalty;
}

} // namespace Kestrel
