/*
 * Checks the tables that say which graphemes may stand for which others, with what quality change
 * and under which conditions, and the bits that encode the probable alternatives of a grapheme.
 * The first test builds a table from its own list; the others query the ready-made ones.
 */
#include "Graphemes/Shapes/ProbableGraphemes.h"
#include "Recognizers/Substitutions/StandardSubstitutions.h"

#include <Kestrel/Errors.h>
#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;

TEST(SubstitutionTable, KeepsOneEntryForEachPairAndConditions)
{
    CSubstitutionList list;
    list.AddGroup("a b", -5);
    list.AddPair("a", "b", -1);
    // Conditions are part of the key: -1 replaces the group's -5, as both have none, while -9
    // under conditions 4 gets its own entry.
    list.AddPair("a", "b", -9, 4);
    const CSubstitutionTable table(list);
    EXPECT_THAT(table.GetEntries("a"_grid),
                ElementsAre(FieldsAre("a"_grid, "b"_grid, -1, 0), FieldsAre("a"_grid, "b"_grid, -9, 4)));
    EXPECT_TRUE(table.Has("b"_grid, "a"_grid));
    EXPECT_TRUE(table.GetEntries(GridIdLimit).empty() && table.GetEntries(-1).empty());
    EXPECT_THROW(list.AddGroup("O o"), Vsk::CInternalError) << "two names of one grapheme";
}

TEST(StandardSubstitutions, ReachAccentedLettersThroughTheirFamilies)
{
    // Plain e reaches c, but the accented e/ reaches cv and not plain c.
    const std::tuple<const char*, const char*, bool> cases[] = {
        { "e", "c", true },    { "e/", "cv", true }, { "e/", "e`", true }, { "e", "e/", true },
        { "e/", "e,", false }, { "e/", "c", false }, { "l", "I/", true },  { "I/", "1", true },
    };
    for (const auto& [from, to, isSubstitute] : cases)
        EXPECT_EQ(
            std::ranges::count(GetStandardSubstitutions(GetGridByName(from)), GetGridByName(to), &CSubstitution::to)
                > 0,
            isSubstitute)
            << from << ' ' << to;
    EXPECT_TRUE(NewVariantSubstitutions().Has("и"_grid, "п"_grid));
    EXPECT_TRUE(LookAlikeSubstitutions().Has("1"_grid, "l"_grid));
}

TEST(PenaltySubstitutions, TellWhatAnUnderlineMayHide)
{
    CGridSet graphemes("p e,");
    PenaltySubstitutions().AddSourcesTo(graphemes, SubstitutionCondition::Underline);
    EXPECT_EQ(graphemes, "p e, D O e"_grids);
}

TEST(ProbableGraphemes, AreKeptAsGroupBits)
{
    // For п, n is bit 1, pi is 2 and л is 4, so n with pi makes 3, and 5 reads back as n and л.
    EXPECT_EQ(GetProbableGraphemeFlags("п"_grid, "n pi"_grids), 3);
    EXPECT_EQ(GetProbableGraphemeFlags("п"_grid, "n x"_grids), 9);
    EXPECT_EQ(GetProbableGraphemes("п"_grid, 5), "n л"_grids);
    EXPECT_EQ(GetProbableGraphemeWeight("o"_grid, "bug"_grid, 1), -50);
    EXPECT_FALSE(IsProbableGrapheme("o"_grid, "bug"_grid, 2));
}

} // namespace
} // namespace Kestrel
