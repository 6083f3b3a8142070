/*
 * Fits straight sticks and curved arcs to drawn strokes and compares them with the known shapes. A
 * stick is searched from a start point and a rough direction, and its centre, angle, length and
 * width are then checked, as is the ink it covers. Pairs of sticks are classed by how they touch,
 * and arcs are built from two pixels on a contour. Angles turn toward growing y, which points
 * down.
 */
#include "Images/Cell/CellEditing.h"
#include "Images/Cell/CellProbes.h"
#include "Images/Strokes/ImageArc.h"
#include "Images/Strokes/StickExtractor.h"
#include "Images/Strokes/StickRelations.h"
#include "Support/Images/Shapes.h"

#include <gmock/gmock.h>

namespace Kestrel {
namespace {

int InkOf(const CRecognizerImage& cell)
{
    return CountBlackPixelsInRect(cell, cell.GetImageRect());
}

TEST(Sticks, CoverTheRowsOfTheirRectangle)
{
    for (const int angle : { 90, -90, 270 }) {
        // Length and box width are measured between the centres of the outermost pixels, so 6
        // covers the seven rows 17 to 23 and 2 covers three columns. The end of a span is
        // excluded.
        const CImageStick stick{ .x = 10, .y = 20, .angle = angle, .boxWidth = 2, .length = 6 };
        for (int row = 15; row <= 25; ++row)
            EXPECT_EQ(stick.GetRowSpan(row), (17 <= row && row <= 23 ? CRowSpan{ 9, 12 } : CRowSpan())) << row;
    }
    const CImageStick slanted{ .x = 10, .y = 20, .angle = 60, .boxWidth = 2, .length = 20 };
    // Seven rows below the centre, a line at 60 degrees has moved 7 / tan 60, about 4, to the
    // right, so the three columns are centred on 14.
    EXPECT_EQ(slanted.GetRowSpan(27), (CRowSpan{ 13, 16 }));
}

TEST(Sticks, AnUprightBarIsFittedExactly)
{
    const CRecognizerImage bar = CellOfPicture(PictureOfRects(3, 20, { { 0, 0, 3, 20 } }), { 10, 5 });
    CImageStick stick = ExtractStick(bar, { .startPoint = { 11, 14 }, .direction = 90, .sideShift = false });
    // The bar fills columns 10 to 12 and rows 5 to 24, hence the centre between two rows. The
    // width is the ink divided by the length, 60 / 19, and so slightly above 3.
    EXPECT_EQ(stick, (CImageStick{ .x = 11, .y = 14.5, .angle = 90, .boxWidth = 2, .length = 19 }));
    EXPECT_EQ(stick.width, 60.0 / 19);
    EXPECT_EQ(stick.maxWidth, 3);

    stick.Reset();
    EXPECT_EQ(stick, CImageStick());
    EXPECT_TRUE(stick.GetImage()->IsEmpty());
    // Resetting the stick must not touch the image it was found in.
    EXPECT_EQ(InkOf(bar), 60);
}

TEST(Sticks, ABarIsFoundAtEveryAngleThoughAnotherCrossesIt)
{
    for (int angle = -165; angle <= 180; angle += 15) {
        SCOPED_TRACE(angle);
        const CDrawnBar bar{ 30, 32, angle, 45, 5 };
        const CRecognizerImage cell = CellOfShapes(bar, CDrawnBar{ 30, 32, angle + 90, 25, 3 });
        const CImageStick stick = ExtractStick(cell, { .startPoint = { 30, 32 }, .direction = angle });
        ASSERT_TRUE(stick.IsDefined());

        // The sizes are those along the nearer axis and across it.
        const double foreshortening = std::cos(std::remainder(angle, 90) * std::numbers::pi / 180);
        // The stick may point the opposite way, so only a multiple of 180 degrees may separate the
        // angles. At 30 degrees the cosine is 0.87, which makes the expected length about 38 and
        // the width about 5.8.
        EXPECT_EQ((stick.angle - angle) % 180, 0);
        EXPECT_NEAR(stick.x, 30, 1);
        EXPECT_NEAR(stick.y, 32, 1);
        EXPECT_NEAR(stick.length, 44 * foreshortening, 3);
        EXPECT_NEAR(stick.width, 5 / foreshortening, 1);
        const CRecognizerImage alone = CellOfShapes(bar);
        // First the part of the bar that the stick misses, then what it takes in beyond the bar,
        // where the crossing bar leaves stubs; the second limit is looser for that.
        EXPECT_LE(InkOf(*SubtractImages(alone, *stick.image)), 4);
        EXPECT_LE(InkOf(*SubtractImages(*stick.image, alone)), 12);
    }
}

TEST(Sticks, CutTheirStrokeOutWhicheverWayTheyRun)
{
    const CRecognizerImage cross = CellOfShapes(CDrawnBar{ 30, 30, 0, 41, 5 }, CDrawnBar{ 30, 30, 90, 41, 5 });
    for (const int angle : { 0, 180, -180, 90, -90, 270 }) {
        // Cutting changes the image in place, so each angle gets a fresh copy of the cross.
        const Vsk::CPtr<CRecognizerImage> cut = cross.Clone();
        const CImageStick stick{ .x = 30, .y = 30, .angle = angle, .boxWidth = 4, .length = 40 };
        EXPECT_EQ(CutImageToStick(*cut, stick), 5) << angle;
        EXPECT_EQ(InkOf(*cut), 5 * 41) << angle;
    }
}

TEST(Sticks, TheSearchTurnsTowardTheStroke)
{
    const CRecognizerImage cell = CellOfShapes(CDrawnBar{ 30, 30, 70, 50, 4 });
    // The outer two are 12 degrees off, within the search range of 20.
    for (const int asked : { 58, 70, 82 })
        EXPECT_NEAR(ExtractStick(cell, { .startPoint = { 30, 30 }, .direction = asked, .searchRange = 20 }).angle, 70,
                    3);
}

TEST(Sticks, AreSoughtInCellsFarWiderThanALetter)
{
    // An underline three rows thick runs along the whole width and gives the cell its size, while
    // the stroke itself is no larger than in the other tests.
    const CRecognizerImage underlined = CellOfPicture(PictureWhere(2000, 40, [](int x, int y) {
        return y > 36 || CDrawnBar{ 1000, 20, 40, 50, 4 }(x, y);
    }));
    EXPECT_TRUE(ExtractStick(underlined, { .startPoint = { 1000, 20 }, .direction = 40 }).IsDefined());
}

TEST(Sticks, TellHowTheyMeet)
{
    const CDrawnBar stem{ 30, 30, 90, 41, 5 };
    const auto relate = [](const CDrawnBar& first, const CDrawnBar& second) {
        const CRecognizerImage cell = CellOfShapes(first, second);
        // Both bars are drawn into one cell before either is sought, so each stick is found in the
        // presence of the other, starting from its own centre.
        const auto find = [&](const CDrawnBar& bar) {
            return ExtractStick(cell, { .startPoint = CImagePoint(bar.x, bar.y), .direction = bar.angle });
        };
        return GetSticksRelation(find(first), find(second));
    };
    EXPECT_EQ(relate(stem, { 50, 30, 90, 41, 5 }), SticksRelation::Apart);
    EXPECT_EQ(relate(stem, stem), SticksRelation::Overlap);
    // The stem covers rows 10 to 50 and the second bar starts at the stem's columns in rows 46 to
    // 50, so both end at the same corner. In the next case the second bar ends at the middle of
    // the stem, and after that the stem's top ends on the middle of the bar.
    EXPECT_EQ(relate(stem, { 43, 48, 0, 31, 5 }), SticksRelation::EndToEnd);
    EXPECT_EQ(relate(stem, { 43, 30, 0, 31, 5 }), SticksRelation::SecondEndsOnFirst);
    EXPECT_EQ(relate(stem, { 30, 12, 0, 41, 5 }), SticksRelation::FirstEndsOnSecond);
    EXPECT_EQ(relate(stem, { 30, 30, 0, 41, 5 }), SticksRelation::Cross);
    EXPECT_EQ(relate({ 30, 30, 60, 49, 5 }, { 30, 30, 120, 49, 5 }), SticksRelation::Cross);
}

TEST(Arcs, HalfOfARingHasItsThicknessAndItsRadii)
{
    const CRecognizerImage ring = CellOfShapes(CDrawnRing{ 30, 30, 15, 21 });
    // One ray goes down from above and one up from below, so the two contour pixels are the top
    // and the bottom of the ring's outer edge.
    const CSingleContourPart rightHalf(FindRayEntryContourPixel(ring, { { 30, 0 }, 90 }),
                                       FindRayEntryContourPixel(ring, { { 30, 63 }, -90 }));
    const CImageArc arc(ring, rightHalf, GetInnerContours(*rightHalf.GetContour()));
    ASSERT_TRUE(arc.isValid);
    // Like the length of a stick, this runs between pixel centres, from about 15 to 20 away from
    // the ring's centre.
    EXPECT_NEAR(arc.clearance, 5, 0.5);
    EXPECT_EQ(arc.firstPixel.GetPoint(), CImagePoint(30, 10));
    EXPECT_EQ(arc.secondPixel.GetPoint(), CImagePoint(30, 50));
    EXPECT_NEAR(arc.shortSide.length, 20.5 * std::numbers::pi, 4);
    // The tangents are taken a little way in, so they miss some of the turn.
    EXPECT_NEAR(arc.shortSide.firstDirection, 34, 5);
    EXPECT_NEAR(arc.shortSide.secondDirection, 146, 5);
    EXPECT_NEAR(arc.mean.turn, 120, 15);
    EXPECT_NEAR(arc.mean.radius, 33, 5);
    // The rectangle begins far right of the ring's left edge, so the other half is gone, while
    // from column 30 on no ink may be lost.
    EXPECT_THAT(arc.image->Rect(), testing::FieldsAre(testing::Ge(23), 10, 51, 51));
    EXPECT_EQ(CountBlackPixelsInRect(*arc.image, { 30, 0, 63, 63 }), CountBlackPixelsInRect(ring, { 30, 0, 63, 63 }));
}

TEST(Arcs, TurnAlikeOnEverySideOfARing)
{
    const CRecognizerImage ring = CellOfShapes(CDrawnRing{ 30, 30, 15, 21 });
    const auto edge = [&](int angle) { return GetExtremeContourPixel(ring, angle); };
    for (int from = 0; from < 360; from += 45) {
        const CImageArc half(ring, { edge(from), edge(from + 180) });
        EXPECT_NEAR(half.shortSide.turn, 110, 20) << from;
        EXPECT_NEAR(half.longSide.turn, 110, 20) << from;
        // Nearly the whole ring must turn more than a half does. The angles given here go beyond
        // 360 and must still work.
        EXPECT_GT(CImageArc(ring, { edge(from), edge(from + 330) }).mean.turn, 180) << from;
    }
}

TEST(Arcs, AStrokeThatFallsApartHasNoSides)
{
    const CRecognizerImage bar = CellOfShapes(CDrawnBar{ 30, 30, 0, 41, 5 });
    const CSingleContourPart top(FindRayEntryContourPixel(bar, { { 12, 0 }, 90 }),
                                 FindRayEntryContourPixel(bar, { { 48, 0 }, 90 }));
    const CImageArc straight(bar, top);
    EXPECT_TRUE(straight.isValid);
    EXPECT_EQ(straight.shortSide.turn, 0);
    // A straight side does not turn, so it has no radius to measure.
    EXPECT_EQ(straight.shortSide.radius, CImageArc::NotMeasured);

    const Vsk::CPtr<CRecognizerImage> broken = bar.Clone();
    // The erased column lies between the two contour pixels, at 12 and 48, and splits the bar. The
    // part still comes from the unbroken bar's contour, so the arc finds ink but cannot follow a
    // side from one end to the other.
    EraseRect(*broken, { 30, 0, 31, 63 });
    const CImageArc arc(*broken, top);
    EXPECT_FALSE(arc.IsEmpty() || arc.isValid || arc.shortSide.part->IsValid());
}

} // namespace
} // namespace Kestrel
