/*
 * Checks where a cell may be cut to part accents from the letter between them. CutsOf draws
 * rectangles into a line, makes a cell of them and passes its row counts to FindAccentCuts. The
 * cuts come back as rows counted from the top of the cell, with the uncut choice first: 0 at the
 * top and the cell's height at the bottom.
 */
#include "Recognizers/Accents/AccentCuts.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

// The small letters stand in the rows 20 to 40 of a line that is 55 rows high.
CAccentCuts CutsOf(const std::vector<CRect>& strokes, bool isWeakCell = false)
{
    const CRLEImage line = PictureOfRects(20, 55, strokes);
    const CMetricImage cell(line, line.Rect(), 40, 20, { .cutDetachedParts = false });
    return FindAccentCuts(cell, cell.CountRowPixels(), { .lineBottom = 55, .isWeakCell = isWeakCell });
}

const CRect Body(2, 20, 18, 40);

TEST(AccentCuts, FollowTheGapsAboveAndBelowTheSmallLetters)
{
    const CAccentCuts cuts = CutsOf({ { 5, 6, 15, 9 }, { 5, 10, 15, 13 }, Body, { 8, 43, 12, 47 } });
    // The cell begins at row 6 of the line, so the strokes ending at rows 9 and 13 give cuts 3 and
    // 7; best is an index and means 7.
    EXPECT_THAT(cuts.top.rows, ElementsAre(0, 3, 7));
    EXPECT_EQ(cuts.top.best, 2);
    // The cell is 41 rows high, and 36 is row 42 of the line, in the gap before the lower stroke.
    EXPECT_THAT(cuts.bottom.rows, ElementsAre(41, 36));
    EXPECT_FALSE(cuts.top.isThroughInk);

    // Empty rows at the very edge part nothing.
    const CRLEImage line = PictureOfRects(20, 55, { { 5, 6, 15, 9 }, Body });
    const CMetricImage cell(line, line.Rect(), 40, 20, { .cutDetachedParts = false });
    std::vector<int> rowPixels = cell.CountRowPixels();
    rowPixels.front() = rowPixels.back() = 0;
    const CAccentCuts fewer = FindAccentCuts(cell, rowPixels, { .lineBottom = 55 });
    EXPECT_THAT(fewer.top.rows, ElementsAre(0, 3));
    EXPECT_THAT(fewer.bottom.rows, ElementsAre(cell.Height()));
}

TEST(AccentCuts, LeaveAColonWholeUnlessItReadsBadly)
{
    const std::vector<CRect> colon{ { 8, 20, 12, 24 }, { 8, 36, 12, 40 } };
    EXPECT_THAT(CutsOf(colon).top.rows, ElementsAre(0));
    EXPECT_THAT(CutsOf(colon).bottom.rows, ElementsAre(20));
    // The upper dot ends four rows below the top of the cell.
    EXPECT_THAT(CutsOf(colon, true).top.rows, ElementsAre(0, 4));
}

TEST(AccentCuts, GoThroughInkThatComesInFromTheLineAbove)
{
    const CAccentCuts cuts = CutsOf({ { 9, 0, 12, 20 }, Body });
    EXPECT_TRUE(cuts.top.isThroughInk);
    // Without a gap, the cut falls one row above the small letters, which begin at row 20.
    EXPECT_THAT(cuts.top.rows, ElementsAre(0, 19));
}

TEST(AccentCuts, AreThinnedToFourThatIncludeTheBest)
{
    CCutList cuts{ { 0, 1, 2, 3, 4, 5, 6 }, 5 };
    cuts.Thin();
    // The best cut is still row 5, but its index moves from 5 to 2 as the rows before it are
    // dropped.
    EXPECT_THAT(cuts.rows, ElementsAre(0, 1, 5, 6));
    EXPECT_EQ(cuts.best, 2);
}

} // namespace
} // namespace Kestrel
