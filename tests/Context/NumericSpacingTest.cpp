/*
 * Checks how the numeric rule alone tells spaces from gaps within a number, by the distances
 * between digits. The helper builds the words, opens each gap between them, applies the rule and
 * returns one flag for each pair of neighbours.
 */
#include "Context/Spaces/NumericSpacingRule.h"

#include "Context/Agreement/LineAgreementTree.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

// Lets the rule alone decide the gaps of a line that starts with every gap open, as a space or as none.
std::vector<bool> SpacesAfterVoting(const char* notation, bool startAsSpaces)
{
    CContextStage stage("English");
    CWrittenLine line(stage, notation);
    line.BuildWords();
    AgreeLine(line.Words(), std::nullopt, false);

    // Each letter closes the last gap on its right and opens a new one, so the first gap has no
    // left side and the last no right.
    std::vector<CSpaceGap> gaps(1);
    for (CContextFragment* word : line.Words()) {
        word->SetSpaceAfter(startAsSpaces);
        for (int i = 0; i < word->Best().LetterCount(); ++i) {
            gaps.back().right = { word, i };
            gaps.push_back({ .decision = GapDecision::Open, .left = { word, i } });
        }
    }
    const CNumericSpacingRule rule;
    ApplySpacingRules({ &rule }, gaps);

    std::vector<bool> spaces;
    for (const CContextFragment* word : std::span(line.Words()).first(line.Words().size() - 1))
        spaces.push_back(!word->IsGluedToNext());
    return spaces;
}

TEST(NumericSpacing, PitchTellsGroupsOfDigitsFromLooseOnes)
{
    EXPECT_THAT(SpacesAfterVoting("234 567 892", false), testing::ElementsAre(true, true));
    // Started from the opposite answer, so the rule has to remove four spaces and keep the middle
    // one.
    EXPECT_THAT(SpacesAfterVoting("2_3_4 5_6_7", true), testing::ElementsAre(false, false, true, false, false));
    EXPECT_THAT(SpacesAfterVoting("23 men", false), testing::ElementsAre(false)) << "too few digits to tell";
}

} // namespace
} // namespace Kestrel
