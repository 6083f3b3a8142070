/*
 * Keeps a short list of graphemes with their more probable readings and answers questions about it
 * by group bits. GetProbableGraphemeFlags packs a set of targets into bits, and the other two
 * functions turn such bits back into targets or a weight.
 */
#include "Graphemes/Shapes/ProbableGraphemes.h"

#include "Graphemes/Results/RecVariant.h"
#include "Graphemes/Shapes/SubstitutionTable.h"

namespace Kestrel {

namespace {

struct CProbableGrapheme {
    std::string_view from;
    std::string_view to;
    int weight;
    int group = 0;
};

// Group g becomes bit 1 << g, so п has n under 1, pi under 2 and л under 4.
constexpr CProbableGrapheme ProbableGraphemes[] = {
    { "2", "z", 0 },      { "3", "a", 0 }, { "5", "s", -10 }, { "o", "bug", -50 },
    { "s", "5", 0 },      { "|", "]", 0 }, { "п", "n", 0 },   { "п", "pi", -50, 1 },
    { "п", "л", -50, 2 }, { "г", "r", 0 }, { "t", "l1", -3 },
};

std::span<const CSubstitution> GetTargets(GridId grid)
{
    static const CSubstitutionTable table = [] {
        CSubstitutionList list;
        for (const auto& [from, to, weight, group] : ProbableGraphemes)
            list.AddPair(from, to, weight, 1U << group);
        return CSubstitutionTable(list);
    }();
    return table.GetEntries(grid);
}

} // namespace

std::uint8_t GetProbableGraphemeFlags(GridId grid, const CGridSet& graphemes)
{
    std::uint8_t groups = 0;
    // Each match explains one member, so a target may be listed only once for a grapheme. For п,
    // the set { n, л } gives 5 with nothing left over.
    int unexplained = graphemes.GetCount();
    for (const CSubstitution& entry : GetTargets(grid)) {
        if (graphemes.Has(entry.to)) {
            groups |= entry.conditions;
            --unexplained;
        }
    }
    return unexplained > 0 ? groups | OtherGraphemesProbable : groups;
}

CGridSet GetProbableGraphemes(GridId grid, std::uint8_t groups)
{
    CGridSet targets;
    for (const CSubstitution& entry : GetTargets(grid))
        if ((entry.conditions & groups) != 0)
            targets.Add(entry.to);
    return targets;
}

// Zero is a real weight, as for г and r, so absence needs an empty optional.
std::optional<int> GetProbableGraphemeWeight(GridId grid, GridId target, std::uint8_t groups)
{
    for (const CSubstitution& entry : GetTargets(grid))
        if (entry.to == target && (entry.conditions & groups) != 0)
            return entry.weight;
    return std::nullopt;
}

} // namespace Kestrel
