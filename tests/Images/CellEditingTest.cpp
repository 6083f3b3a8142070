/*
 * Checks edits of cell images and the search for the nearest points between contour parts. Random
 * pictures are compared with slow reference answers worked out pixel by pixel or pair by pair,
 * while small drawn pictures pin down exact rows and coordinates. Seeds are fixed by the loops, so
 * a failure can be repeated from the seed. The intersection test also covers how long a shared
 * result lives and when an edit discards it.
 */
#include "Images/Cell/CellEditing.h"

#include "Images/Cell/CellProbes.h"
#include "Images/Contours/CellContours.h"
#include "Images/Contours/PartShape.h"
#include "Support/Images/Shapes.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

using testing::ElementsAre;

TEST(CellEditing, AgreesWithEditingPixelByPixel)
{
    // Only a rule below the blots keeps an edit from cutting off the lowest of them as specks.
    const auto onRule = [](const CRLEImage& blots) {
        // Ten blank rows are added below the blots and then filled by the rule, rows 24 to 33,
        // which brings the picture to 30 by 34.
        return UniteRLEImages(blots.Pad(0, 0, 0, 10), PictureOfRects(30, 34, { { 0, 24, 30, 34 } }));
    };
    for (unsigned seed = 0; seed < 20; ++seed) {
        // The two cells overlap without coinciding: this one starts at column 100 and row 7, the
        // other at column 108 and row 10. Edits thus meet operands that stick out of the cell.
        const CRecognizerImage cell = CellOfPicture(onRule(RandomPicture(30, 24, seed)), { 100, 7 });
        const CRecognizerImage other = CellOfPicture(onRule(RandomPicture(30, 24, seed + 50)), { 108, 10 });
        const std::span<const CContour> contours = GetContourImage(other)->GetContours();
        const CConnectedContour contour(contours[seed % contours.size()]);
        // The rectangle slides with the seed. At seed 0 it starts left of the cell and above it,
        // and at seed 19 it reaches past the right edge.
        const CImageRect rect(95 + seed, seed, 115 + seed, 45);

        // Edits a clone, so each check starts from the same cell, then compares it with the cell
        // and the operand combined point by point.
        const auto check = [&](auto edit, const auto& operand, auto isInOperand, auto combine) {
            const Vsk::CPtr<CRecognizerImage> edited = cell.Clone();
            edit(*edited, operand);
            const auto draw = [](auto isBlack) {
                // The window spans columns 92 to 141 and rows -2 to 47, enough to hold both cells
                // and every position of the rectangle, so ink painted outside the cell is compared
                // too.
                return PictureWhere(50, 50, [&](int x, int y) { return isBlack(CImagePoint(x + 92, y - 2)); });
            };
            EXPECT_EQ(draw([&](CImagePoint point) { return IsBlackPixel(*edited, point); }),
                      draw([&](CImagePoint point) { return combine(IsBlackPixel(cell, point), isInOperand(point)); }))
                << seed;
        };
        const auto inRect = [&](CImagePoint point) { return rect.Contains(point); };
        const auto inContour = [&](CImagePoint point) { return contour.GetContour()->ContainsPixel(point); };
        const auto inOther = [&](CImagePoint point) { return IsBlackPixel(other, point); };
        check(PaintRect, rect, inRect, std::logical_or());
        // On two truth values `greater` holds only for true against false: black in the cell and
        // not in the operand, which is what erasing leaves.
        check(EraseRect, rect, inRect, std::greater());
        check(CropToRect, rect, inRect, std::logical_and());
        check(PaintInsideContour, contour, inContour, std::logical_or());
        check(EraseInsideContour, contour, inContour, std::greater());
        check(KeepInsideContour, contour, inContour, std::logical_and());
        check(SubtractImage, other, inOther, std::greater());
        check(IntersectWith, other, inOther, std::logical_and());
    }
}

// A line from (0, 0) to (4, 2) gives a picture of 5 by 3 pixels, both ends included, even when its
// width would spill beyond that box.
TEST(CellEditing, AThickLineIsClippedToTheBoxOfItsEnds)
{
    const auto draw = [](CImageSegment segment, CFixedNumber width) {
        CRecognizerImage cell(10, 10);
        DrawThickLine(cell, segment, width);
        return RowsOf(cell.GetImage());
    };
    EXPECT_THAT(draw({ { 0, 0 }, { 4, 2 } }, CFixedNumber::FromRaw(1)), ElementsAre("##...", "..##.", "....#"));
    EXPECT_THAT(draw({ { 4, 2 }, { 0, 0 } }, CFixedNumber(2)), ElementsAre("#....", "###..", ".####"));
    // Swapping x and y of the ends must transpose the rows drawn just above, so steep and flat
    // lines follow one rule.
    EXPECT_THAT(draw({ { 0, 0 }, { 2, 4 } }, CFixedNumber(2)), ElementsAre("##.", ".##", ".##", "..#", "..#"));
}

TEST(CellEditing, ACutSparesRunsThatEndNearTheLine)
{
    // clang-format off
    const CRLEImage picture = Picture({ "##########",
                                        "#.....##..",
                                        "#.#####..#",
                                        "#...######" });
    // clang-format on
    const auto cut = [&](int removed, double halfWidth) {
        CRecognizerImage steep = CellOfPicture(picture);
        CRecognizerImage flat = CellOfPicture(picture.Transpose());
        CutByLine(steep, { { 5, 0 }, -90 }, removed, halfWidth);
        // Transposing swaps the axes and turns an angle a into 90 - a, so the line at -90 becomes
        // 180 and the removed side changes likewise. Both cuts must agree, which covers steep and
        // flat lines alike.
        CutByLine(flat, { { 0, 5 }, 180 }, 90 - removed, halfWidth);
        EXPECT_EQ(flat.GetImage().Transpose(), steep.GetImage());
        return RowsOf(steep.GetImage());
    };
    // Direction 0 removes what lies to the right. Column 5 itself stays, and the run in columns 6
    // and 7 of the second row goes entirely.
    EXPECT_THAT(cut(0, 0), ElementsAre("######", "#.....", "#.####", "#...##"));
    // With a half width of 1 the third row's run keeps its end at column 6, one pixel past the
    // line, while the longer runs of the first and last rows are still cut at column 5.
    EXPECT_THAT(cut(0, 1), ElementsAre("######.", "#......", "#.#####", "#...##."));
    // Now the left side goes and the result starts at column 4. The last row keeps its whole run,
    // since that run starts only one pixel before the line.
    EXPECT_THAT(cut(180, 1), ElementsAre(".#####", "..##..", ".##..#", "######"));
}

TEST(CellEditing, AnIntersectionIsRememberedUntilAnImageChanges)
{
    const Vsk::CPtr<CRecognizerImage> first = CellOfShapes(CDrawnBar{ 30, 30, 0, 41, 5 }).Clone();
    const Vsk::CPtr<CRecognizerImage> second = CellOfShapes(CDrawnBar{ 30, 30, 90, 41, 5 }).Clone();
    {
        const CIntersectionScope scope;
        const auto shared = GetIntersection(first, second);
        // The order of the images must not matter: swapped arguments return the very same object.
        EXPECT_EQ(GetIntersection(second, first), shared);
        EXPECT_NE(IntersectImages(*first, *second), IntersectImages(*first, *second)) << "a script may edit either";
        EraseRect(*first, { 0, 0, 29, 63 });
        // The bars crossed in columns 28 to 32. Erasing through column 29 leaves 30 to 32, so a
        // remembered result from before the edit would fail here.
        EXPECT_EQ(GetIntersection(first, second)->Rect(), CRect(30, 28, 33, 33));
    }
    // Once the scope has ended, nothing but the test may still hold the image.
    EXPECT_EQ(first->RefCount(), 1);
}

TEST(PartShape, TheClosestPointsAreTheFirstOfAllNearestPairs)
{
    for (unsigned seed = 0; seed < 20; ++seed) {
        const auto image = Vsk::MakeObject<CContourImage>(RandomPicture(60, 40, seed));
        const CContour& one = image->GetContours().front();
        for (const CContour& other : image->GetContours()) {
            CImageSegment best{ one.GetPixels()[0], other.GetPixels()[0] };
            for (const CImagePoint from : one.GetPixels())
                for (const CImagePoint to : other.GetPixels())
                    if (GetSquaredDistance(from, to) < GetSquaredDistance(best.first, best.second))
                        best = { from, to };
            EXPECT_EQ(FindClosestPoints(CConnectedContour(one), CConnectedContour(other)), best);
        }
    }
}

TEST(PartShape, TheWayFromAPartMayLeaveFromTheFirstPixelOfTheContour)
{
    const auto image = Vsk::MakeObject<CContourImage>(Picture({ "####...####" }));
    const CContour& left = image->GetContours()[0];
    const CContour& right = image->GetContours()[1];
    ASSERT_EQ(left.GetPixels()[0], CImagePoint(3, 0));
    // The left part runs from the last pixel over the end of the list to pixel 1, so its nearest
    // pixel, number 0 at (3, 0), lies inside the wrap. The way joins the white pixels at 4 and 6,
    // next to the ink at 3 and 7.
    const CImageSegment way = GetClosestSegmentBetweenParts(CSingleContourPart(left, left.GetPixelCount() - 1, 1),
                                                            CSingleContourPart(right, 0, right.GetPixelCount() - 1));
    EXPECT_EQ(way, (CImageSegment{ { 4, 0 }, { 6, 0 } }));
}

TEST(PartShape, TheWayBetweenTwoPartsStartsAndEndsOnWhite)
{
    for (unsigned seed = 0; seed < 20; ++seed) {
        const CRLEImage picture = RandomPicture(60, 40, seed);
        const std::vector<std::string> rows = RowsOf(picture);
        const auto isWhite = [&](CImagePoint p) {
            // Points outside the picture count as white, and testing that first keeps the row
            // lookup in range.
            return !picture.Rect().Contains(CPoint{ p.x, p.y }) || rows[p.y][p.x] == '.';
        };
        const auto image = Vsk::MakeObject<CContourImage>(picture);
        const CContour& one = image->GetContours().front();
        const CSingleContourPart target(one, 0, one.GetPixelCount() - 1);
        for (const CContour& other : image->GetContours()) {
            const int count = other.GetPixelCount();
            if (&other == &one || count < 4)
                continue;
            for (int start = 0; start < count; ++start) {
                // Tries each half of the contour, wrapping past its end: with 5 pixels and a start
                // of 4, the part ends at pixel 1.
                const CSingleContourPart half(other, start, (start + count / 2) % count);
                const CImageSegment way = GetClosestSegmentBetweenParts(half, target);
                EXPECT_TRUE(isWhite(way.first) && isWhite(way.second)) << seed << ' ' << start;
            }
        }
    }
}

} // namespace
} // namespace Kestrel
