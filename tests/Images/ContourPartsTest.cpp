/*
 * Checks how stretches of a traced contour are measured, searched, merged and cut. Trace turns a
 * picture into a shared contour image, a part names an inclusive range of pixel indexes on one
 * contour, and a set collects such parts. The fixture converts number pairs to sets and back, so
 * the tests of merging and removing compare plain ranges. Angles are in degrees with y growing
 * downwards, so 90 points down.
 */
#include "Images/Contours/MultipleContourParts.h"
#include "Images/Contours/PartSelection.h"
#include "Support/Images/Picture.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using Ranges = std::vector<std::pair<int, int>>;

Vsk::CPtr<CContourImage> Trace(const CRLEImage& picture)
{
    return Vsk::MakeObject<CContourImage>(picture);
}

// A square whose contour has 100 pixels: 0 at (25, 25), then 25 at (0, 25), 50 at (0, 0) and 75 at (25, 0).
class ContourParts : public testing::Test {
protected:
    // Must stay above square, which refers into it: members are initialised in the order of their
    // declaration.
    const Vsk::CPtr<CContourImage> image = Trace(PictureOfRects(26, 26, { { 0, 0, 26, 26 } }));
    const CContour& square = image->GetContours()[0];

    // Adds the ranges one by one, so merging happens on the way. A start above its end, as in {
    // 50, 40 }, runs on through 99 and 0.
    CMultipleContourParts SetOf(const Ranges& ranges) const
    {
        CMultipleContourParts set;
        for (const auto& [start, end] : ranges)
            set.AddSinglePart({ square, start, end });
        return set;
    }

    static Ranges RangesOf(const CMultipleContourParts& set)
    {
        Ranges ranges;
        for (const CSingleContourPart& part : set.GetSingleParts())
            ranges.emplace_back(part.GetStartPixel().GetIndex(), part.GetEndPixel().GetIndex());
        return ranges;
    }
};

TEST_F(ContourParts, APartMayRunPastTheEndOfItsContour)
{
    // Indexes 95 to 99 and 0 to 4 are ten pixels with nine steps between them, from (25, 20) round
    // the corner to (21, 25).
    const CSingleContourPart corner(square, 95, 4);
    EXPECT_EQ(corner.GetPixelCount(), 10);
    EXPECT_EQ(corner.GetLength(), 9);
    EXPECT_EQ(corner.GetRect(), CImageRect(21, 20, 25, 25));
    EXPECT_TRUE(corner.ContainsPoint({ square, 97 }) && corner.ContainsPoint({ square, 2 }));
    EXPECT_FALSE(corner.ContainsPoint({ square, 50 }));
    EXPECT_EQ(corner.GetExtremePixel(45).GetIndex(), 0);
    EXPECT_EQ(CContourPixel(square, 0).GetPixelBehind(1).GetIndex(), 99);
}

TEST_F(ContourParts, AnswerWhereTheyAreSeenFromAPoint)
{
    const CSingleContourPart top(square, 50, 75);
    EXPECT_EQ(top.GetExtent(0), CFixedNumber(25));
    EXPECT_EQ(top.GetDistance({ -3, 0 }), CFixedNumber(3));
    EXPECT_EQ(top.GetRayHit({ 7, 9 }, -90).GetPoint(), CImagePoint(7, 0));
    EXPECT_EQ(top.GetRayHit({ 7, 9 }, -45).GetPoint(), CImagePoint(16, 0));
    EXPECT_FALSE(top.GetRayHit({ 7, 9 }, 90).IsDefined());
    EXPECT_FALSE(top.GetExtremePixelInRect(0, { 0, 5, 30, 30 }).IsDefined());

    const CConnectedContour whole(square);
    EXPECT_EQ(whole.GetClosestPixel({ 3, 9 }).GetPoint(), CImagePoint(0, 9));
    EXPECT_EQ(whole.GetClosestPixelInSector({ 3, 9 }, 60, 100).GetPoint(), CImagePoint(3, 25));
    // From 170 to -170 the sector crosses the seam and is 20 degrees wide, so the left side is
    // found although the right one is nearer, 5 pixels against 20.
    EXPECT_EQ(whole.GetClosestPixelInSector({ 20, 9 }, 170, -170).GetPoint(), CImagePoint(0, 9));
    EXPECT_EQ(whole.GetClosestPixelInSector({ 20, 9 }, -160, 160).GetPoint(), CImagePoint(25, 9));
    // This angle is the one in which the contour itself runs. The left side is 3 pixels away but
    // runs up, so the answer lies on the right side, which runs down.
    EXPECT_EQ(whole.GetClosestPixelInDirection({ 3, 9 }, 90).GetPoint(), CImagePoint(25, 9));
    EXPECT_EQ(CContourPixel(square, 75).GetDirection(), 45);
    EXPECT_EQ(CContourPixel(Trace(Picture({ "#" }))->GetContours()[0], 0).GetDirection(), UndefinedAngle);
    EXPECT_THROW(CConnectedContour().GetLength(), Vsk::CInternalError);
    EXPECT_THROW(CConnectedContour().ContainsPoint({ square, 0 }), Vsk::CInternalError);
}

TEST_F(ContourParts, TheExtremePixelOfAThinStrokeLiesOnTheSideThatFacesTheDirection)
{
    const auto stroke = Trace(Picture({ "#####" }));
    const CConnectedContour contour(stroke->GetContours()[0]);
    // The contour passes (2, 0) twice, rightwards along the top and leftwards along the bottom, so
    // only the direction tells which pass was found.
    EXPECT_EQ(contour.GetExtremePixelInRect(-90, { 2, 0, 2, 0 }).GetDirection(), 0);
    EXPECT_EQ(contour.GetExtremePixelInRect(90, { 2, 0, 2, 0 }).GetDirection(), 180);
}

TEST_F(ContourParts, ASetMergesPartsThatShareAPixel)
{
    EXPECT_EQ(RangesOf(SetOf({ { 0, 9 }, { 10, 20 } })), (Ranges{ { 0, 9 }, { 10, 20 } }));
    EXPECT_EQ(RangesOf(SetOf({ { 0, 9 }, { 9, 20 }, { 3, 5 } })), (Ranges{ { 0, 20 } }));
    EXPECT_EQ(RangesOf(SetOf({ { 60, 90 }, { 0, 40 }, { 35, 65 } })), (Ranges{ { 0, 90 } }));

    // The first two ranges overlap at both ends, 10 to 20 and 80 to 90, and so close into a whole
    // contour.
    const CMultipleContourParts loop = SetOf({ { 10, 90 }, { 80, 20 }, { 3, 5 } });
    EXPECT_EQ(loop.GetCount(), 1);
    EXPECT_EQ(loop.GetWholeContours().size(), 1u);
}

TEST_F(ContourParts, RemovingAPartLeavesItsEndPixelsBehind)
{
    // A cut part keeps the border pixel, so 10 to 50 ends at 30. A part within the removed range
    // vanishes, one around it splits, and a closed loop stays in one piece from 60 through 0 to
    // 30.
    const std::pair<Ranges, Ranges> cases[] = {
        { { { 10, 50 } }, { { 10, 30 } } },           { { { 40, 80 } }, { { 60, 80 } } },
        { { { 0, 99 } }, { { 0, 30 }, { 60, 99 } } }, { { { 35, 55 } }, {} },
        { { { 50, 40 } }, { { 60, 30 } } },           { { { 10, 90 }, { 80, 20 } }, { { 60, 30 } } },
    };
    for (const auto& [before, after] : cases) {
        CMultipleContourParts set = SetOf(before);
        set.RemoveParts(SetOf({ { 30, 60 } }));
        EXPECT_EQ(RangesOf(set), after);
    }
}

TEST_F(ContourParts, ASetIsMeasuredAsAWholeAndKeepsItsImageAlive)
{
    // The traced image is a temporary that ends with this statement, so the set has to hold it for
    // the calls below.
    CMultipleContourParts all =
        GetAllContours(*Trace(Picture({ "#####..#", "#...#...", "#.#.#...", "#...#...", "#####..." })));
    EXPECT_EQ(all.GetCount(), 4);
    EXPECT_EQ(all.GetRect(), CImageRect(0, 0, 7, 4));
    EXPECT_EQ(all.GetExtremePixel(0).GetPoint(), CImagePoint(7, 0));
    const CConnectedContour ring = all.GetWholeContours()[1];
    EXPECT_TRUE(all.GetWholeContours()[3].IsInside(ring));
    EXPECT_EQ(GetInnerContours(*ring.GetContour()).GetCount(), 1);
    EXPECT_EQ(GetNestedContours(*ring.GetContour()).GetCount(), 2);
    EXPECT_THROW(all.AddSinglePart({ square, 0, 5 }), Vsk::CInternalError);

    all.KeepNestedContours();
    EXPECT_EQ(all.GetCount(), 2);
    EXPECT_EQ(all.GetClosestPixel({ 2, 2 }).GetPoint(), CImagePoint(2, 2));
    // The hole and the dot that are left both have a parent in the image, so nothing is top level
    // and the set becomes empty.
    all.KeepTopLevelContours();
    EXPECT_THROW(all.GetLength(), Vsk::CInternalError);
}

TEST(ContourSets, TheLargestContourHasTheGreatestSpan)
{
    // The diamond has more ink, 13 pixels against 6, but is five pixels across where the bar is
    // six.
    const auto image = Trace(Picture({ "..#....", ".###...", "#####..", ".###...", "..#....", ".......", "######." }));
    EXPECT_EQ(GetLargestContour(GetAllContours(*image)).GetRect(), CImageRect(0, 6, 5, 6));
}

} // namespace
} // namespace Kestrel
