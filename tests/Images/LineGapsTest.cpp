/*
 * Checks how a text line is cut at the white channels between its letters. The gap finder yields
 * column pairs from left to right, SetRange bends a bound through such a pair, and two bounds then
 * cut out the ink that lies between them. The last test runs this whole chain over random ink and
 * counts pixels to show that the pieces add up to the line.
 */
#include "Images/Rle/GapFinder.h"
#include "Images/Rle/RLEBound.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;
using testing::Pair;

// A pair holds the column where the ink on the left ends and the one where the ink on the right
// starts, so it runs backwards when the two overlap. The gaps are sought anew on each call, which
// lets a changed overlap take effect.
std::vector<std::pair<int, int>> ExtentsOfGaps(CGapFinder& finder)
{
    finder.FindGaps();
    std::vector<std::pair<int, int>> extents;
    for (const CGap& gap : finder.Gaps())
        extents.emplace_back(gap.start, gap.end);
    return extents;
}

// The first letter leans over the second.
CRLEImage KernedLetters()
{
    return Picture({ ".######.....#.", ".#..........#.", ".#...###....#.", ".#...###....#." });
}

TEST(GapFinder, FollowsChannelsThatBendNoMoreThanAllowed)
{
    // The arm ends before column 7 and the second letter starts at 5, so this gap overlaps by 2,
    // just what is allowed here; with 1 it disappears. Ink stands in columns 1 to 7 and in 12,
    // hence the black length of 8.
    CGapFinder finder(KernedLetters(), 2, 4);
    EXPECT_THAT(ExtentsOfGaps(finder), ElementsAre(Pair(0, 1), Pair(7, 5), Pair(8, 12), Pair(13, 14)));
    EXPECT_EQ(finder.GetBlackLength(), 8);
    EXPECT_EQ(finder.FindNearestGap(4), 1);

    finder.SetAllowedOverlap(1);
    EXPECT_THAT(ExtentsOfGaps(finder), ElementsAre(Pair(0, 1), Pair(8, 12), Pair(13, 14)));
}

TEST(GapFinder, FallsBackOnTheProjectionWhenChannelsMultiply)
{
    CGapFinder finder(PictureWhere(12, 60, [](int x, int y) { return x >= 2 && x < 10 && x % 2 == 0 && y % 2 == 0; }),
                      20, 40);
    EXPECT_THAT(ExtentsOfGaps(finder), ElementsAre(Pair(0, 2), Pair(3, 4), Pair(5, 6), Pair(7, 8), Pair(9, 12)));
}

TEST(RLEBound, BendsAroundLettersAndCutsThemOut)
{
    CRLEBound left(KernedLetters());
    left.SetRange(0, 1);
    CRLEBound middle = left;
    middle.SetRange(7, 5);
    CRLEBound right = middle;
    right.SetRange(8, 12);

    EXPECT_EQ(left.ExtractImageBetween(middle, true).image, Picture({ "######", "#.....", "#.....", "#....." }));
    EXPECT_THAT(middle.ExtractImageBetween(right, true), testing::FieldsAre(Picture({ "###", "###" }), 5, 2));
    EXPECT_TRUE(middle.ExtractImageBetween(middle, true).image.IsNull());
    EXPECT_EQ(right.Compare(middle), BoundOrder::After);
    EXPECT_TRUE(left.IsBefore(7, 5));
    EXPECT_FALSE(middle.IsBefore(7, 5));
    // Ink left of the bound counts as nothing. The second letter fills two rows of columns 5 to 7
    // and the last stem four rows of column 12.
    EXPECT_THAT(middle.CalculateUpperProfile(), ElementsAre(0, 0, 0, 0, 0, 2, 2, 2, 0, 0, 0, 0, 4, 0, 0));
    // Columns 2 and 3 are both black in the top row, so no channel fits between them.
    EXPECT_THROW(left.SetRange(3, 2), Vsk::CInternalError);
}

TEST(RLEBound, AStraightCutGoesThroughBlack)
{
    const CRLEBound edge(KernedLetters());
    CRLEBound straight = edge;
    straight.AdvanceTo(6);
    CRLEBound bent = edge;
    bent.SetRange(7, 5);

    EXPECT_TRUE(straight.TouchesBlack());
    EXPECT_EQ(straight.Compare(bent), BoundOrder::Crossing);
    // The cut at 6 keeps columns 1 to 5, so the last column of the arm and two of the second
    // letter's three fall on the other side.
    EXPECT_EQ(edge.ExtractImageBetween(straight, false).image, Picture({ "#####", "#....", "#...#", "#...#" }));

    CRLEBound throughArm(Picture({ "#####.", "#.....", "#.#..." }));
    throughArm.AdvanceTo(4);
    EXPECT_FALSE(throughArm.IsBefore(5, 2)) << "the way around the arm passes the dot on its left";
}

TEST(RLEBound, EveryGapOfALineCanBeCutAndNoInkIsLost)
{
    for (unsigned seed = 0; seed < 200; ++seed) {
        CRLEImage line = RandomPicture(120, 12, seed);
        line = IntersectRLEImages(line, RandomPicture(120, 12, seed + 1000));
        CGapFinder finder(line, 8, 10);
        finder.FindGaps();

        CRLEBound previous(line);
        int pixels = 0;
        for (const CGap& gap : finder.Gaps()) {
            CRLEBound next = previous;
            ASSERT_NO_THROW(next.SetRange(gap.start, gap.end)) << "seed " << seed;
            if (const CRLEImage piece = previous.ExtractImageBetween(next, true).image) {
                ASSERT_TRUE(piece.IsValid());
                pixels += piece.GetTotalBlackPixelCount();
            }
            previous = next;
        }
        // The sum reaches the total only if the last gap lies right of the last ink and no pixel
        // falls into two pieces.
        EXPECT_EQ(pixels, line.GetTotalBlackPixelCount()) << "seed " << seed;
    }
}

} // namespace
} // namespace Kestrel
