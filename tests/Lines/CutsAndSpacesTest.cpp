/*
 * Checks the measures that split a text line into letters and words: space thresholds, leaders,
 * cuts between touching letters, letter widths and the pitch of a character grid. The inputs are
 * small drawn pictures, grapheme pairs or computed gaps, so that the expected numbers can be
 * followed by hand. Where a test changes a setting, it does so in a CDefaultParams object that it
 * does not pass on, so that object has to live through the calls that follow.
 */
#include "Lines/Cuts/CutHeuristics.h"
#include "Lines/Graph/LineFragment.h"
#include "Lines/Measures/LeaderFinder.h"
#include "Lines/Pitch/GridPeriodFinder.h"
#include "Lines/Spaces/SpaceThresholdFinder.h"
#include "Support/Images/Picture.h"
#include "Support/Lines/TestLines.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using enum CutLocation;

// Of a row of blocks, 20 high and 15 wide, with these gaps between them.
CSpaceThresholds FindThresholds(std::initializer_list<int> gapWidths)
{
    std::vector<CRect> blocks{ { 5, 5, 20, 25 } };
    for (const int width : gapWidths) {
        blocks.push_back(blocks.back().Shifted(15 + width, 0));
    }
    // Gaps of 2, 3 and 10 put the blocks at columns 5-20, 22-37, 40-55 and 65-80, and 5 white
    // columns after the last make the picture 85 wide.
    CGapFinder gaps(PictureOfRects(blocks.back().right + 5, 30, blocks), 20, 25);
    gaps.FindGaps();
    CSpaceThresholdFinder finder({ .baseLine = 25, .xHeight = 20 }, gaps, 0, static_cast<int>(blocks.size()));
    return finder.Find().value();
}

TEST(SpaceThresholds, LieBetweenLetterGapsAndSpaces)
{
    CDefaultParams current;
    EXPECT_EQ(FindThresholds({ 2, 2, 3, 3, 3, 12, 13 }), (CSpaceThresholds{ 6, 6 }));
    EXPECT_EQ(FindThresholds({ 2, 2, 3, 16 }), (CSpaceThresholds{ 8, 8 }));
    EXPECT_EQ(FindThresholds({ 2, 3, 10 }), (CSpaceThresholds{ 11, 6 })) << "too few gaps: half the x-height";
    // The gaps that gave 6 above now have to give 8, which is 40 percent of the x-height of 20.
    current.params.spaceWidthPercent = 40;
    EXPECT_EQ(FindThresholds({ 2, 2, 3, 3, 3, 12, 13 }), (CSpaceThresholds{ 8, 8 }));
}

TEST(Leaders, MarksBeforeOneDoNotSpoilIt)
{
    // An empty rectangle stands for no leader as well as for several, so a leader found in two
    // parts fails the check too.
    const auto findLeader = [](const std::vector<CRect>& marks) {
        const auto leaders = FindLeaders(CColumnProfiles(PictureOfRects(150, 40, marks)), 30, 20);
        return leaders.size() == 1 ? leaders.front().rect : CRect();
    };
    EXPECT_EQ(findLeader({ { 10, 21, 12, 23 }, { 19, 21, 57, 23 } }), CRect(19, 21, 57, 23));

    // At least a fifth of a leader is white, so two of the close dots are left out.
    std::vector<CRect> dots;
    for (int left = 5; left < 75; left += 11)
        dots.emplace_back(left, 20, left + 10, 30);
    for (int left = 82; left < 145; left += 12)
        dots.emplace_back(left, 20, left + 8, 30);
    // From 27 to 150 there are 25 white columns out of 123, just over a fifth. Starting one dot
    // earlier, at 16, would give 26 out of 134, which is too few.
    EXPECT_EQ(findLeader(dots), CRect(27, 20, 150, 30));
}

TEST(CutLocation, TellsWhereTheCutMeetsInk)
{
    // The span counts, not the amount of ink: rows 8-10 and 26-28 hold only 4 rows of ink but
    // reach over 20 of the 30, hence LongBroken.
    const struct {
        std::vector<std::pair<int, int>> crossedRows;
        CutLocation expected;
    } cases[] = { { {}, Clean },
                  { { { 25, 29 } }, Low },
                  { { { 13, 17 } }, Middle },
                  { { { 1, 5 } }, High },
                  { { { 2, 29 } }, Full },
                  { { { 0, 3 }, { 27, 30 } }, FullBroken },
                  { { { 8, 10 }, { 26, 28 } }, LongBroken },
                  { { { 8, 30 } }, Long } };
    for (const auto& [crossedRows, expected] : cases) {
        // The two stems leave columns 3 to 6 white, so a cut at column 5 meets only the bars that
        // are added across them.
        std::vector<CRect> ink{ { 0, 0, 3, 30 }, { 7, 0, 10, 30 } };
        for (const auto& [top, bottom] : crossedRows) {
            ink.emplace_back(0, top, 10, bottom);
        }
        CRLEBound cut(PictureOfRects(10, 30, ink));
        cut.AdvanceTo(5);
        EXPECT_EQ(ClassifyCutLocation(cut, 0, 30, 30), expected);
    }
}

TEST(CutPenalty, AddsThePairRuleToTheRulesOfEachSide)
{
    CDefaultParams current;
    EXPECT_EQ(GetCutPenalty("l"_grid, "1"_grid, High, High), 15) << "two sticks joined at the top are an n";
    EXPECT_EQ(GetCutPenalty("r"_grid, "l"_grid, High, Middle), 0) << "the pair rule takes back the stick's own";
    // Only the location on the right differs from the next check, and it accounts for 15 of the
    // 25.
    EXPECT_EQ(GetCutPenalty("c"_grid, ")"_grid, Low, FullBroken), 25);
    EXPECT_EQ(GetCutPenalty("c"_grid, ")"_grid, Low, Low), 10);
    EXPECT_EQ(GetCutPenalty("l"_grid, "."_grid, Clean, Clean), 0);
    EXPECT_EQ(GetCutPenalty("I/"_grid, "J"_grid, Low, Low), 15) << "a mark above leaves the foot of an i as it is";
    EXPECT_EQ(GetCutPenalty("I,"_grid, "J"_grid, Low, Low), 0) << "a hook below does not";
}

TEST(LetterWidths, AreThoseOfCyrillicOnlyWithoutLettersLikeI)
{
    CDefaultParams params;
    const auto widthWith = [&](std::u16string_view letters) {
        CRecognitionLanguage russian;
        russian.letters = letters;
        params.params.textLanguage.languages = { russian };
        return GetLanguageWidthNorm("Russian"_language);
    };
    EXPECT_EQ(widthWith(u"абв"), Vsk::rational(4, 5));
    // The last letter is the Cyrillic one here and the Latin one in the next check, though they
    // look alike; retyping either could make the two checks the same.
    EXPECT_EQ(widthWith(u"абві"), Vsk::rational(3, 4)) << "as in Ukrainian";
    EXPECT_EQ(widthWith(u"абвi"), Vsk::rational(3, 4)) << "of another language, or added by the host";
}

TEST(CharacterGrid, FindsThePitchAndFollowsWordsTypedOutOfStep)
{
    for (const int shift : { 0, 9 }) {
        std::vector<CGridGap> gaps;
        for (int cell = 0; cell < 40; ++cell) {
            // The step of 24.5 is cut to whole pixels, so the cells lie 24 and 25 apart in turn:
            // 50, 74, 99. Gap 20 widens to take up the shift, and the cells after it are 9 pixels
            // out of step.
            const int x = 50 + cell * 49 / 2 + (cell > 20 ? shift : 0);
            const int reach = 2 + cell * 7 % 3;
            gaps.push_back({ x - reach, x + reach + (cell == 20 ? shift : 0), cell == 20 });
        }
        const auto grid =
            FindCharacterGrid(gaps, { .minPitch = 15, .maxPitch = 35, .pitchStep = { 1, 10 }, .minScore = 940 });
        ASSERT_TRUE(grid);
        EXPECT_NEAR(grid->pitch.ToDouble(), 24.5, 0.35);
        for (const CGridGap& gap : gaps) {
            EXPECT_TRUE(grid->Hits(gap.left, gap.right)) << gap.left;
        }
    }
}

TEST(CharacterGrid, ProportionalTextHasNone)
{
    std::vector<CGridGap> gaps;
    // The steps vary between 12 and 30 and average about 20, well within the pitches searched, so
    // it is their unevenness that has to rule out a grid.
    for (int letter = 0, x = 0; letter < 40; ++letter, x += 12 + letter * letter % 23) {
        gaps.push_back({ x, x + 2 });
    }
    EXPECT_FALSE(FindCharacterGrid(gaps, { .minPitch = 15, .maxPitch = 35, .pitchStep = { 1, 10 } }));
}

} // namespace
} // namespace Kestrel
