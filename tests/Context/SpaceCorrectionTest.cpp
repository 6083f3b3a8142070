/*
 * Checks spacing at two levels: whole lines read through the stage, where narrow gaps are joined
 * or kept as spaces, and the counting of votes on bare gaps.
 */
#include "Context/Spaces/SpacingRules.h"
#include "Support/Context/WrittenLine.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

TEST(SpaceCorrection, JoinsWhatBelongsTogetherAcrossNarrowGaps)
{
    CContextStage stage("English");
    const std::pair<std::string_view, std::string_view> cases[] = {
        { "and they'_ve gone home", "and they've gone home" },
        { "he left on 1_October for home", "he left on 1 October for home" },
        { "they sent TO_1 of us", "they sent TO 1 of us" },
        { "one of the old men", "one of the old men" },
        { "then two + three is five", "then two + three is five" },
    };
    for (const auto& [graph, text] : cases) {
        EXPECT_EQ(stage.Read(graph), text);
    }
}

TEST(SpacingVotes, DecideOnlyByAClearMajority)
{
    CContextStage stage("English");
    CWrittenLine line(stage, "abcd");
    line.BuildWords();
    CContextFragment* word = line.Words().front();
    std::vector<CSpaceGap> gaps;
    for (int letter = 0; letter < 3; ++letter) {
        gaps.push_back({ .decision = GapDecision::Open, .left = { word, letter }, .right = { word, letter + 1 } });
    }
    CSpacingVotes votes(gaps);
    for (const int gap : { 0, 1 }) {
        // Votes for the same answer combine as chances: 100 - 40 * 50 / 100 = 80. Gap 0 then has
        // 80 against 59 and is decided, gap 1 has 80 against 60 and stays open. A lead of 20 is
        // not enough, while 21 is, as gap 2 shows with a single vote.
        votes.VoteSpace(gap, 60);
        votes.VoteSpace(gap, 50); // together 80
        votes.VoteNoSpace(gap, 59 + gap);
    }
    votes.VoteNoSpace(2, 21);
    votes.Decide();
    EXPECT_TRUE(gaps[0].IsClosed() && gaps[0].IsSpace());
    EXPECT_FALSE(gaps[1].IsClosed());
    EXPECT_TRUE(gaps[2].IsClosed() && !gaps[2].IsSpace());
}

} // namespace
} // namespace Kestrel
