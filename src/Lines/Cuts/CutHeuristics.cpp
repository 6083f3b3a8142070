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
constexpr std::string_view Any;

struct CCutHeuristic {
    std::string_view left;
    CutLocation leftEnd;
    std::string_view right;
    CutLocation rightStart;
    int penalty;
};

// A grapheme stands for its whole class. Of the rules for one pair, the first that matches counts.
constexpr CCutHeuristic Rules[] = {
    { "|", Middle, Any, AnyInk, 15 },
    { "|", Full, Any, AnyInk, 15 },
    { "|", FullBroken, Any, AnyInk, 15 },
    { "|", Long, Any, AnyInk, 15 },
    { "|", LongBroken, Any, AnyInk, 15 },
    { Any, AnyInk, "|", Middle, 15 },
    { Any, AnyInk, "|", Full, 15 },
    { Any, AnyInk, "|", FullBroken, 15 },
    { Any, AnyInk, "|", Long, 15 },
    { Any, AnyInk, "|", LongBroken, 15 },
    { "r", High, "|", Middle, -15 },
    { "г", High, "|", Middle, -15 },
    { "|", FullBroken, "|", FullBroken, -10 },
    { "i", Full, Any, AnyInk, 15 },
    { "i", FullBroken, Any, AnyInk, 15 },
    { "i", Long, Any, AnyInk, 15 },
    { "i", Middle, Any, AnyInk, 15 },
    { Any, AnyInk, "i", Full, 15 },
    { Any, AnyInk, "i", FullBroken, 15 },
    { Any, AnyInk, "i", Long, 15 },
    { Any, AnyInk, "i", LongBroken, 15 },
    { "|", Middle, "e", Middle, -10 },
    { "i", Middle, "e", Middle, -10 },
    { ">", AnyInk, Any, AnyInk, 15 },
    { ")", AnyInk, Any, AnyInk, 15 },
    { ">>", AnyInk, Any, AnyInk, 15 },
    { "}", AnyInk, Any, AnyInk, 15 },
    { ",", AnyInk, Any, AnyInk, 15 },
    { ".", AnyInk, Any, AnyInk, 15 },
    { "?", AnyInk, Any, AnyInk, 15 },
    { "'", AnyInk, Any, AnyInk, 15 },
    { ":", AnyInk, Any, AnyInk, 15 },
    { ";", AnyInk, Any, AnyInk, 15 },
    { Any, AnyInk, "<", AnyInk, 15 },
    { Any, AnyInk, "(", AnyInk, 15 },
    { Any, AnyInk, "<<", AnyInk, 15 },
    { Any, AnyInk, "\"1", AnyInk, 15 },
    { Any, AnyInk, "{", AnyInk, 15 },
    { Any, AnyInk, "'", AnyInk, 15 },
    { Any, AnyInk, ":", AnyInk, 15 },
    { Any, AnyInk, ";", AnyInk, 15 },
    { "|", High, "|", High, 15 },
    { "|", Low, "|", Low, 3 },
    { "|", Low, "-", AnyInk, 20 },
    { "|", Low, ".", AnyInk, 15 },
    { "|", Low, ",", AnyInk, 15 },
    { "|", High, "n", High, 15 },
    { "|", High, "п", High, 15 },
    { "i", High, "n", High, 15 },
    { "i", High, "п", High, 15 },
    { "n", High, "|", High, 15 },
    { "n", High, "i", High, 15 },
    { "n", High, "Ю", High, 15 },
    { "n", High, "m", High, 15 },
    { "n", High, "Ш", High, 15 },
    { "n", High, "Щ", High, 15 },
    { "n", High, "n", High, 15 },
    { "п", High, "n", High, 15 },
    { "n", High, "п", High, 15 },
    { "n", FullBroken, "n", FullBroken, 15 },
    { "m", High, "|", High, 15 },
    { "m", High, "i", High, 15 },
    { "m", High, "n", High, 15 },
    { "m", High, "Ш", High, 15 },
    { "m", High, "Щ", High, 15 },
    { "m", High, "Ю", High, 15 },
    { "m", High, "m", High, 15 },
    { "п", High, "|", High, 15 },
    { "п", High, "i", High, 15 },
    { "п", High, "Ю", High, 15 },
    { "п", High, "m", High, 15 },
    { "п", High, "Ш", High, 15 },
    { "п", High, "Щ", High, 15 },
    { "n", Long, "n", Long, 15 },
    { "п", Long, "n", Long, 15 },
    { "n", Long, "п", Long, 15 },
    { "п", Long, "п", Long, 15 },
    { "п", Long, "л", Long, 10 },
    { "n", LongBroken, "n", LongBroken, 15 },
    { "п", LongBroken, "n", LongBroken, 15 },
    { "n", LongBroken, "п", LongBroken, 15 },
    { "п", LongBroken, "п", LongBroken, 15 },
    { "n", Full, "n", Full, 15 },
    { "п", Full, "n", Full, 15 },
    { "n", Full, "п", Full, 15 },
    { "п", Full, "п", Full, 15 },
    { "n", Long, "n", Full, 15 },
    { "п", Long, "n", Full, 15 },
    { "n", Long, "п", Full, 15 },
    { "п", Long, "п", Full, 15 },
    { "n", LongBroken, "n", Full, 15 },
    { "п", LongBroken, "n", Full, 15 },
    { "n", LongBroken, "п", Full, 15 },
    { "п", LongBroken, "п", Full, 15 },
    { "n", Full, "n", Long, 15 },
    { "п", Full, "n", Long, 15 },
    { "n", Full, "п", Long, 15 },
    { "п", Full, "п", Long, 15 },
    { "n", Full, "n", LongBroken, 15 },
    { "п", Full, "n", LongBroken, 15 },
    { "n", Full, "п", LongBroken, 15 },
    { "п", Full, "п", LongBroken, 15 },
    { "|", High, "T", High, 5 },
    { "T", High, "|", High, 5 },
    { "Г", High, "|", High, 7 },
    { "r", High, "|", High, 7 },
    { "Г", High, "ю", High, 7 },
    { "r", High, "ю", High, 7 },
    { "L", Low, "|", Low, 5 },
    { "|", Low, "J", Low, 15 },
    { "L", Low, "J", Low, 10 },
    { "i", Low, "J", Low, 15 },
    { "t", Low, "J", Low, 15 },
    { "u1", Low, "J", Low, 7 },
    { "|", Low, "j", Low, 7 },
    { "i", Low, "j", Low, 7 },
    { "t", Low, "j", Low, 7 },
    { "u1", Low, "j", Low, 7 },
    { "blt", AnyInk, "t", Middle, 20 },
    { "blt", AnyInk, "T", High, 15 },
    { "blt", AnyInk, "r", High, 20 },
    { "blt", AnyInk, "Г", High, 20 },
    { "blt", AnyInk, "|", High, 20 },
    { "blt", AnyInk, "i", High, 20 },
    { "t", Low, ".", AnyInk, 10 },
    { "|", High, "v", High, 10 },
    { "i", High, "v", High, 10 },
    { "f", High, "v", High, 10 },
    { "v", High, "|", High, 10 },
    { "v", High, "i", High, 10 },
    { "v", High, "v", High, 5 },
    { "v", Middle, "v", High, 5 },
    { "v", Long, "v", Long, 10 },
    { "(", AnyInk, ")", AnyInk, 15 },
    { "(", AnyInk, "}", AnyInk, 15 },
    { "(", AnyInk, ">", AnyInk, 15 },
    { "(", AnyInk, ">>", AnyInk, 15 },
    { "(", FullBroken, Any, AnyInk, 5 },
    { "C", FullBroken, Any, AnyInk, 5 },
    { Any, AnyInk, ")", FullBroken, 5 },
    { "{", AnyInk, ")", AnyInk, 15 },
    { "{", AnyInk, "}", AnyInk, 15 },
    { "{", AnyInk, ">", AnyInk, 15 },
    { "{", AnyInk, ">>", AnyInk, 15 },
    { "<", AnyInk, ")", AnyInk, 15 },
    { "<", AnyInk, "}", AnyInk, 15 },
    { "<", AnyInk, ">", AnyInk, 15 },
    { "<", AnyInk, ">>", AnyInk, 15 },
    { "<<", AnyInk, ")", AnyInk, 15 },
    { "<<", AnyInk, "}", AnyInk, 15 },
    { "<<", AnyInk, ">", AnyInk, 15 },
    { "<<", AnyInk, ">>", AnyInk, 15 },
    { "c", AnyInk, ")", FullBroken, 20 },
    { "c", AnyInk, ")", AnyInk, 10 },
    { "c", AnyInk, "}", FullBroken, 20 },
    { "c", AnyInk, "}", AnyInk, 10 },
    { "c", AnyInk, ">", FullBroken, 20 },
    { "c", AnyInk, ">", AnyInk, 10 },
    { "c", AnyInk, ">>", FullBroken, 20 },
    { "c", AnyInk, ">>", AnyInk, 10 },
    { "Ы", Middle, "O", Middle, 15 },
    { "Ш", Middle, "O", Middle, 15 },
    { "Щ", Middle, "O", Middle, 15 },
    { "|||", Middle, "O", Middle, 15 },
    { "Ы", Middle, "e", Middle, 5 },
    { "Ш", Middle, "e", Middle, 15 },
    { "Щ", Middle, "e", Middle, 15 },
    { "|||", Middle, "e", Middle, 15 },
    { "Ы", Middle, "c", Middle, 15 },
    { "Ш", Middle, "c", Middle, 15 },
    { "Щ", Middle, "c", Middle, 15 },
    { "|||", Middle, "c", Middle, 15 },
    { "|", High, "O", High, 5 },
    { "П", FullBroken, "Э", FullBroken, 10 },
    { "n", FullBroken, "Э", FullBroken, 10 },
    { "|", Low, "U", Low, 10 },
    { "i", Low, "U", Low, 10 },
    { "|", Low, "Ц", Low, 10 },
    { "i", Low, "Ц", Low, 10 },
    { "\\", Low, "/", Low, 20 },
    { "-", AnyInk, "-", AnyInk, 15 },
    { "-", AnyInk, "blt", AnyInk, 15 },
    { "blt", AnyInk, "-", AnyInk, 15 },
    { "blt", AnyInk, "blt", AnyInk, 15 },
    { "a", Long, "e", Long, 5 },
    { "o", Long, "e", Long, 5 },
    { "h", Middle, "|", High, 15 },
    { "o", FullBroken, Any, AnyInk, 10 },
    { "h_-", AnyInk, "nunf", High, 5 },
};

class CCutHeuristics {
public:
    CCutHeuristics()
    {
        CGridSet accentedI;
        for (const GridId grid : GetGridAccentTable().GetRelatives("i"_grid))
            if (IsAccentAbove(GetGridAccentTable()[grid].kind))
                accentedI.Add(grid);
        classes_.AddClassMembers("i"_grid, accentedI - "| 1 l I l1 [ ] !"_grids);
        classes_.AddClassMembers("blt"_grid, GeometricSymbolGrids() - "blt"_grids);

        for (const CCutHeuristic& rule : Rules)
            rules_.push_back({ { Resolve(rule.left), Resolve(rule.right) }, &rule });
        std::ranges::stable_sort(rules_, {}, &CEntry::pair);
    }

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
        const CCutHeuristic* rule;
    };

    GridId Resolve(std::string_view name) const
    {
        const GridId grid = name == Any ? NoGrid : GetGridByName(name);
        VSK_ASSERT(classes_.GetClass(grid) == grid);
        return grid;
    }

    int Lookup(CPair pair, CutLocation leftEnd, CutLocation rightStart) const
    {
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
